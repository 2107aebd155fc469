import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { sentenceOf } from "./core/start-problem";
import { helpText, parseOptions } from "./options";
import { signInLines } from "./seed/leads";
import { startService } from "./service";

// Runs from dist/service, beside the built page.
const project = fileURLToPath(new URL("../..", import.meta.url));

if (process.argv.includes("--help")) {
  console.log(helpText());
  process.exit();
}

try {
  const options = parseOptions(process.argv.slice(2), join(project, ".data"));
  const service = await startService(options, join(project, "dist", "page"));
  service.engine.print = console.log;
  console.log(`\n  Ulmera runs at ${service.url}\n`);
  const lines = signInLines(service.engine);
  if (lines.length > 0) console.log(`${lines.map((line) => `  ${line}`).join("\n")}\n`);
  for (const signal of ["SIGINT", "SIGTERM"] as const) {
    process.once(signal, () => void service.stop().then(() => process.exit(0)));
  }
} catch (error) {
  console.error(sentenceOf(error) ?? error);
  process.exit(1);
}
