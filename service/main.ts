import { obey } from "./command-line";
import { signInLines } from "./seed/leads";
import { startService } from "./service";

let stop = async () => {};
const end = () => void stop().then(() => process.exit(0));
for (const signal of ["SIGINT", "SIGTERM"] as const) process.once(signal, end);
// Whoever has started it is gone, however that came.
process.once("disconnect", end);

await obey(import.meta.url, async (options, pageFolder) => {
  const service = await startService(options, pageFolder);
  stop = () => service.stop();
  service.engine.print = console.log;
  console.log(`\n  Ulmera runs at ${service.url}\n`);
  if (!service.engine.isNew && process.argv.some((argument) => /^--seed(=|$)/.test(argument))) {
    console.log(`  ${options.data} holds data already, so --seed did nothing. For a new`);
    console.log("  beginning name another folder with --data.\n");
  }
  const people = signInLines(service.engine);
  if (people.length === 0) {
    people.push("Mail arrives here, and so does the code for a new account:");
    people.push(`  ${service.url}v1/dev/mailbox`);
  }
  console.log(`${people.map((line) => `  ${line}`).join("\n")}\n`);
});
