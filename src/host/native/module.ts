import { existsSync } from "node:fs";
import { createRequire } from "node:module";
import { delimiter, dirname, join } from "node:path";
import type { AudioStreamFormat, RunningGame } from "@/lib/desktop-channels";
import type { Host } from "../context";
import { locateShipped } from "../resources";

/* The addon is made elsewhere. This is all that the host relies on. */

/** The sound of one program. */
export type AudioCapturer = {
  isSupported(): boolean;
  /** Null when that program can't be heard. */
  start(
    candidate: number,
    title: string,
    onFrame: (samples: Float32Array) => void,
  ): AudioStreamFormat | null;
  /** No frame comes after it. */
  stop(): void;
};

export type GamesWatcher = {
  setCallback(onChange: (game: RunningGame, isStarted: boolean) => void): void;
  updateDatabase(fingerprints: string): void;
  updateDetectables(list: string): void;
  start(): void;
  stop(): void;
  getRunningGames(): RunningGame[];
  /** Full paths of programs that are never told of. */
  setExclusions(paths: readonly string[]): void;
};

export type ProcessRecord = { readonly pid: number };

/** What the system knows of windows and programs. */
export type Platform = {
  enumerateProcesses(): ProcessRecord[];
  extractIconBase64(process: ProcessRecord): string;
  foregroundFullscreenPid(): number | null;
  resolveWindowPid(hwndCandidate: number, title: string): number | null;
};

export type NativeModule = {
  readonly AudioCapturer?: new () => AudioCapturer;
  readonly GamesWatcher?: new () => GamesWatcher;
  readonly Platform?: new () => Platform;
};

const fileName = "ulmera_native.node";

/** Developers build it beside the sources, packagers put it into "native". */
export function resolveAddonPath(host: Pick<Host, "toolkit">): string {
  const { app } = host.toolkit;
  if (app.isPackaged) return locateShipped(host, join("native", fileName)).path;
  const debug = join(app.getAppPath(), "build/Debug", fileName);
  return existsSync(debug) ? debug : join(app.getAppPath(), "build/Release", fileName);
}

/** Loads the addon when somebody needs it. What failed is tried again the next time. */
export class NativeLoader {
  readonly #host: Pick<Host, "toolkit">;
  #module: NativeModule | null = null;

  constructor(host: Pick<Host, "toolkit">) {
    this.#host = host;
  }

  getNativeModule(): NativeModule | null {
    return this.#module;
  }

  loadNativeModule(): NativeModule | null {
    if (this.#module) return this.#module;
    const path = resolveAddonPath(this.#host);
    console.info(`[native] loading addon from ${path}`);
    if (!existsSync(path)) {
      console.error(`[native] module not found at ${path}`);
      return null;
    }
    if (process.platform === "win32") {
      // Its libraries lie beside it.
      process.env.PATH = `${dirname(path)}${delimiter}${process.env.PATH ?? ""}`;
    }
    try {
      this.#module = createRequire(import.meta.url)(path) as NativeModule;
      console.info("[native] addon loaded");
      return this.#module;
    } catch (error) {
      console.warn(`[native] failed to load addon: ${error}`);
      return null;
    }
  }
}
