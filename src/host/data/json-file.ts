import { readFileSync } from "node:fs";
import { isRecord } from "@/lib/is-record";

/** What a small file of the host's holds; nothing when there is none or it can't be read. */
export function readJsonFile(path: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}
