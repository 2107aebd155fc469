import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Host } from "../context";
import { readJsonFile } from "./json-file";

export const prefsFile = "ulmera-prefs.json";

export type HostPrefs = {
  /** Where downloads go; empty for the usual place. */
  readonly downloadDir?: string;
  readonly autoStartMinimized?: boolean;
};

type Place = Pick<Host, "userData">;

const pathIn = ({ userData }: Place) => join(userData, prefsFile);

export function readPrefs(place: Place): HostPrefs {
  const { downloadDir, autoStartMinimized } = readJsonFile(pathIn(place));
  return {
    ...(typeof downloadDir === "string" && { downloadDir }),
    autoStartMinimized: autoStartMinimized === true,
  };
}

/** Changes some of them and leaves the others. Fails when they can't be kept. */
export function writePrefs(place: Place, patch: HostPrefs): void {
  writeFileSync(pathIn(place), JSON.stringify({ ...readJsonFile(pathIn(place)), ...patch }));
}
