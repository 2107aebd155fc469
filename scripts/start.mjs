// npm start: sets up what is missing, builds, and runs Ulmera on this machine.
import { spawn } from "node:child_process";
import { join } from "node:path";
import { root, runTool, setUp } from "./setup.mjs";

setUp();
runTool("vite", ["build", "--logLevel", "warn"]);
runTool("vite", ["build", "--config", "vite.service.config.ts", "--logLevel", "warn"]);

const service = spawn(
  process.execPath,
  ["--enable-source-maps", join(root, "dist/service/main.js"), ...process.argv.slice(2)],
  { cwd: root, stdio: "inherit" },
);
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => service.kill(signal));
service.on("exit", (code) => process.exit(code ?? 0));
