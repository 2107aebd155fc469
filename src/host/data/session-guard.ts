import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { hourMs } from "@/lib/durations";
import { messageOf } from "@/lib/message-of";
import { readJsonFile } from "./json-file";

/*
 * Notices that the program keeps crashing: what it stored may be the cause. A run is dirty from its
 * start to its clean end, so the next start sees how the last one went.
 */

const GUARD_FILE = "session-guard.json";

/** Where the crash history lies. */
export const guardPath = (userData: string): string => join(userData, GUARD_FILE);

export const CRASH_WINDOW_MS = hourMs;
export const CRASH_THRESHOLD = 3;

type SessionGuardState = {
  readonly dirty: boolean;
  /** When pages crashed, and when it was noticed that the program had. */
  readonly crashes: readonly number[];
};

const trimmedCrashes = (crashes: readonly number[]) =>
  crashes.filter((moment) => Date.now() - moment <= CRASH_WINDOW_MS);

export class SessionGuard {
  readonly #path: string;

  constructor(path: string) {
    this.#path = path;
  }

  /** Counts how the last run ended. True when it is time to do something about it. */
  beginSessionGuard(onUncleanExit?: (crashes: number) => void): boolean {
    const { dirty, crashes } = this.#read();
    const recent = trimmedCrashes(crashes);
    if (dirty) recent.push(Date.now());
    this.#write({ dirty: true, crashes: recent });
    if (dirty) onUncleanExit?.(recent.length);
    return recent.length >= CRASH_THRESHOLD;
  }

  endSessionGuard(): void {
    this.#write({ dirty: false, crashes: trimmedCrashes(this.#read().crashes) });
  }

  /** Counts a crash of the page; the answer is that of `beginSessionGuard`. */
  recordRendererCrash(): boolean {
    const { dirty, crashes } = this.#read();
    const recent = [...trimmedCrashes(crashes), Date.now()];
    this.#write({ dirty, crashes: recent });
    return recent.length >= CRASH_THRESHOLD;
  }

  /** Forgets the crashes; the run goes on. */
  resetSessionGuard(): void {
    this.#write({ dirty: true, crashes: [] });
  }

  #read(): SessionGuardState {
    const { dirty, crashes } = readJsonFile(this.#path);
    return {
      dirty: dirty === true,
      crashes: Array.isArray(crashes) ? crashes.filter((one) => typeof one === "number") : [],
    };
  }

  #write(state: SessionGuardState): void {
    try {
      mkdirSync(dirname(this.#path), { recursive: true });
      writeFileSync(this.#path, JSON.stringify(state));
    } catch (error) {
      // Too early for the log.
      console.error(`[session-guard] write failed: ${messageOf(error)}`);
    }
  }
}
