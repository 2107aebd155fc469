import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Host } from "./context";

/** Where a file lies that was shipped with the program, wherever its packager has put it. */
export function locateShipped({ toolkit }: Pick<Host, "toolkit">, relative: string) {
  const { app } = toolkit;
  const folder = app.getAppPath();
  // Outside of a packaged program there is no such folder.
  const resources: string = process.resourcesPath ?? folder;
  const roots = [resources, dirname(app.getPath("exe")), dirname(folder), folder];
  const found = roots.map((root) => join(root, relative)).find((path) => existsSync(path));
  return { path: found ?? join(resources, relative), isThere: found !== undefined };
}

export function getResourcePath(host: Host, relative: string): string {
  const { path, isThere } = locateShipped(host, relative);
  if (isThere) host.log("runtime", "info", `Found resource: ${relative} at ${path}`);
  else {
    const message = `Resource NOT found in any known location: ${relative}. Falling back to ${path}`;
    host.log("runtime", "warn", message);
  }
  return path;
}
