import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Host } from "./context";

/** Finds a file that was shipped with the program, wherever its packager has put it. */
export function getResourcePath({ toolkit, log }: Host, relative: string): string {
  const app = toolkit.app.getAppPath();
  // Outside of a packaged program there is no such folder.
  const resources: string = process.resourcesPath ?? app;
  const roots = [resources, dirname(toolkit.app.getPath("exe")), dirname(app), app];
  const found = roots.map((root) => join(root, relative)).find((path) => existsSync(path));
  if (found) {
    log("runtime", "info", `Found resource: ${relative} at ${found}`);
    return found;
  }
  const path = join(resources, relative);
  const message = `Resource NOT found in any known location: ${relative}. Falling back to ${path}`;
  log("runtime", "warn", message);
  return path;
}
