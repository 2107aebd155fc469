// Finds the Chromium that browser tests drive, or installs one.
import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { run, runTool } from "./setup.mjs";

const names =
  process.platform === "win32"
    ? ["chrome.exe", "msedge.exe"]
    : ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

function onPath() {
  for (const folder of (process.env.PATH ?? "").split(delimiter)) {
    for (const name of names) {
      const file = join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // not here
      }
    }
  }
  return null;
}

/** Path of an installed Chromium; undefined when Playwright has a browser of its own. */
export function findChromium() {
  const set = process.env.ULMERA_CHROMIUM;
  if (set) {
    if (existsSync(set)) return set;
    console.error(`ULMERA_CHROMIUM names no file: ${set}`);
    process.exit(1);
  }
  const found = onPath();
  if (found) return found;
  const isDebianRoot = process.getuid?.() === 0 && existsSync("/etc/debian_version");
  if (isDebianRoot) {
    console.log("Installing Chromium…");
    spawnSync("apt-get", ["update", "-qq"], { stdio: "inherit" });
    run("apt-get", ["install", "-y", "-qq", "chromium"], {
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
    return onPath() ?? undefined;
  }
  runTool("playwright", ["install", "chromium"]);
  return undefined;
}
