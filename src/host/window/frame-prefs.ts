import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { FramePrefs } from "@/lib/desktop-channels";
import { messageOf } from "@/lib/message-of";
import type { Host } from "../context";
import { readJsonFile } from "../data/json-file";
import { framePrefsFile } from "../data/local-reset";

/** Windows have the system's frame on Linux, unless the user wants the page's own title bar. */
export const loadFramePrefs = ({ userData }: Host): FramePrefs => ({
  linuxNativeFrame: readJsonFile(join(userData, framePrefsFile)).linuxNativeFrame !== false,
});

export function saveFramePrefs({ userData, log }: Host, prefs: FramePrefs): void {
  try {
    writeFileSync(join(userData, framePrefsFile), JSON.stringify(prefs, null, 2));
  } catch (error) {
    log("runtime", "error", `Failed to save frame prefs: ${messageOf(error)}`);
  }
}
