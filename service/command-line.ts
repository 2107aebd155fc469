import { fileURLToPath } from "node:url";
import { sentenceOf } from "./core/start-problem";
import { helpText, parseOptions, type ServiceOptions } from "./options";

/**
 * Does what somebody has typed, or says in a sentence why that can't be done. `script` is the address of
 * the one that runs: it lies in a folder of its own beside the built page.
 */
export async function obey(
  script: string,
  work: (options: ServiceOptions, pageFolder: string) => Promise<void>,
): Promise<void> {
  const args = process.argv.slice(2);
  const beside = (path: string) => fileURLToPath(new URL(path, script));
  const usualData = beside("../../.data");
  if (args.includes("--help")) {
    console.log(helpText(usualData));
    process.exit();
  }
  try {
    await work(parseOptions(args, usualData), beside("../page"));
  } catch (error) {
    console.error(sentenceOf(error) ?? error);
    process.exit(1);
  }
}
