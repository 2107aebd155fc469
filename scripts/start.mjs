// npm start: sets up what is missing, builds, and runs Ulmera on this machine.
import { buildService, runService } from "./service.mjs";
import { runTool } from "./setup.mjs";

const args = process.argv.slice(2);
buildService(args);
runTool("vite", ["build", "--logLevel", "warn"]);

const service = runService(args);
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => service.kill(signal));
service.on("exit", (code) => process.exit(code ?? 0));
