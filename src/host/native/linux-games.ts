import { readdirSync, readFileSync, readlinkSync } from "node:fs";
import { basename } from "node:path";
import type { RunningGame } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import type { GamesWatcher } from "./module";

const scanEveryMs = 3000;

const now = () => Math.floor(Date.now() / 1000);

/** Names of programs, by which a game is known here. */
function gamesByProgram(list: string): Map<string, string> {
  const games: unknown = JSON.parse(list);
  if (!Array.isArray(games)) throw new Error("not a list of games");
  const known = new Map<string, string>();
  for (const game of games) {
    if (!isRecord(game) || typeof game.name !== "string" || !Array.isArray(game.executables)) {
      continue;
    }
    for (const program of game.executables) {
      if (!isRecord(program) || program.os !== "linux" || typeof program.name !== "string")
        continue;
      known.set(basename(program.name).toLowerCase(), game.name);
    }
  }
  return known;
}

/**
 * Finds running games where no addon does: the system lists all processes as files. It knows no icons
 * and no windows.
 */
export class LinuxGamesWatcher implements GamesWatcher {
  readonly #root: string;
  #known = new Map<string, string>();
  #exclusions = new Set<string>();
  #running = new Map<string, RunningGame>();
  #onChange: (game: RunningGame, isStarted: boolean) => void = () => {};
  #timer: NodeJS.Timeout | undefined;

  constructor(root = "/proc") {
    this.#root = root;
  }

  setCallback(onChange: (game: RunningGame, isStarted: boolean) => void): void {
    this.#onChange = onChange;
  }

  /** Fingerprints need the addon. */
  updateDatabase(): void {}

  updateDetectables(list: string): void {
    this.#known = gamesByProgram(list);
  }

  setExclusions(paths: readonly string[]): void {
    this.#exclusions = new Set(paths);
  }

  start(): void {
    if (this.#timer) return;
    this.#scan();
    this.#timer = setInterval(() => this.#scan(), scanEveryMs);
    this.#timer.unref();
  }

  stop(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  getRunningGames(): RunningGame[] {
    return [...this.#running.values()].filter((game) => !this.#isExcluded(game));
  }

  #isExcluded({ exePath = "" }: RunningGame): boolean {
    return this.#exclusions.has(exePath);
  }

  #scan(): void {
    const found = new Map<string, RunningGame>();
    for (const pid of readdirSync(this.#root).filter((name) => /^\d+$/.test(name))) {
      const game = this.#running.get(pid) ?? this.#look(pid);
      if (game && !this.#isExcluded(game) && this.#isAlive(pid, game)) found.set(pid, game);
    }
    const before = this.#running;
    this.#running = found;
    for (const [pid, game] of found) if (!before.has(pid)) this.#onChange(game, true);
    for (const [pid, game] of before) if (!found.has(pid)) this.#onChange(game, false);
  }

  #pathOf(pid: string): string | null {
    try {
      return readlinkSync(`${this.#root}/${pid}/exe`);
    } catch {
      // Somebody else's, or gone.
      return null;
    }
  }

  #isAlive(pid: string, { exePath }: RunningGame): boolean {
    return this.#pathOf(pid) === exePath;
  }

  #look(pid: string): RunningGame | null {
    const exePath = this.#pathOf(pid);
    if (!exePath) return null;
    const name = this.#known.get(basename(exePath).toLowerCase()) ?? this.#emulated(pid);
    if (!name) return null;
    return { name, iconBase64: "", startTime: this.#startOf(pid), exePath };
  }

  /** The system counts it from its own start, in hundredths of a second. */
  #startOf(pid: string): number {
    try {
      const read = (file: string) => readFileSync(`${this.#root}/${file}`, "utf8");
      const [, boot] = read("stat").match(/^btime (\d+)/m) ?? [];
      // The program's name comes before, in brackets, and may hold anything.
      const ticks = read(`${pid}/stat`).split(")").at(-1)?.trim().split(" ")[19];
      return Math.floor(Number(boot) + Number(ticks) / 100) || now();
    } catch {
      return now();
    }
  }

  /** Games in an interpreter or emulator: the program is their first argument. */
  #emulated(pid: string): string | undefined {
    try {
      const [, script = ""] = readFileSync(`${this.#root}/${pid}/cmdline`, "utf8").split("\0");
      return this.#known.get(basename(script).toLowerCase());
    } catch {
      return undefined;
    }
  }
}
