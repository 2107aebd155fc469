// Builds and runs the service for the commands that people type.
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { root, run, runTool, setUp } from "./setup.mjs";

const script = (folder, name) => join(root, "dist", folder, `${name}.js`);

/** Ends this process with a sentence when the service couldn't start with these options. */
function check(args, folder) {
  const file = script(folder, "check");
  if (!existsSync(file)) return;
  run(process.execPath, [file, ...args], { shell: false });
  if (args.includes("--help")) process.exit();
}

/** Sets up what is missing and builds the service. Nothing is built anew under one that runs. */
export function buildService(args, folder = "service") {
  check(args, folder);
  setUp();
  const out = ["--outDir", join("dist", folder)];
  runTool("vite", ["build", "--config", "vite.service.config.ts", ...out, "--logLevel", "warn"]);
  check(args, folder);
}

/**
 * Runs the service. It ends with this process, however that ends; in a group of its own, so that Ctrl+C
 * leaves it running for as long as somebody here still needs it.
 */
export const runService = (args, folder = "service", stdout = "inherit") =>
  spawn(process.execPath, ["--enable-source-maps", script(folder, "main"), ...args], {
    cwd: root,
    stdio: ["ignore", stdout, "inherit", "ipc"],
    detached: process.platform !== "win32",
  });
