// Finds the Chromium that browser tests drive, or installs one.
import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { run, runTool } from "./setup.mjs";

const names =
  process.platform === "win32"
    ? ["chrome.exe", "msedge.exe"]
    : ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** The first of these programs that the `PATH` leads to. */
export function findOnPath(names) {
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
  return undefined;
}

/** Path of the Chromium that is named or on the path; undefined where Playwright's own is to be used. */
export function findChromium() {
  const set = process.env.ULMERA_CHROMIUM;
  if (!set) return findOnPath(names);
  if (existsSync(set)) return set;
  console.error(`ULMERA_CHROMIUM names no file: ${set}`);
  process.exit(1);
}

/** For tests, which look at no window: one that can't draw any spares the processors a third. */
export const findWindowless = () =>
  (!process.env.ULMERA_CHROMIUM && findOnPath(["chromium-headless-shell"])) || findChromium();

/** The same as `findChromium`, for whoever needs one: where there is none, it is installed. */
export function bringChromium() {
  const found = findChromium();
  if (found) return found;
  const isDebianRoot = process.getuid?.() === 0 && existsSync("/etc/debian_version");
  if (isDebianRoot) {
    console.log("Installing Chromium…");
    spawnSync("apt-get", ["update", "-qq"], { stdio: "inherit" });
    run("apt-get", ["install", "-y", "-qq", "chromium"], {
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
    return findOnPath(names);
  }
  runTool("playwright", ["install", "chromium"]);
  return undefined;
}
