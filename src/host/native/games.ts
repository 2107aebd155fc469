import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { RunningGame } from "@/lib/desktop-channels";
import { dayMs } from "@/lib/durations";
import { isRecord } from "@/lib/is-record";
import { messageOf } from "@/lib/message-of";
import type { Host } from "../context";
import { handleIpc, tellPages } from "../messages";
import { getResourcePath } from "../resources";
import { LinuxGamesWatcher } from "./linux-games";
import type { GamesWatcher, NativeLoader } from "./module";

export const DETECTABLES_TTL_MS = dayMs;
const detectablesFile = "discord-detectables.json";

/** Data that lies beside the sources while one develops. */
const resourceOf = (host: Host, name: string) =>
  host.toolkit.app.isPackaged
    ? getResourcePath(host, join("assets/db", name))
    : join(host.toolkit.app.getAppPath(), "public/assets/db", name);

/** Tells which games run. Without an addon only Linux knows. */
export class Games {
  readonly #host: Host;
  readonly #loader: NativeLoader;
  #watcher: GamesWatcher | null = null;

  constructor(host: Host, loader: NativeLoader) {
    this.#host = host;
    this.#loader = loader;
  }

  getGamesWatcher(): GamesWatcher | null {
    return this.#watcher;
  }

  /** Makes the watcher and feeds it. A page starts it. */
  bootstrapGamesWatcher(onGameEvent: (game: RunningGame, isStarted: boolean) => void): void {
    const { log } = this.#host;
    try {
      const Native = this.#loader.loadNativeModule()?.GamesWatcher;
      if (Native) this.#watcher = new Native();
      else if (process.platform === "linux") this.#watcher = new LinuxGamesWatcher();
      if (!this.#watcher) return;
      this.#watcher.setCallback(onGameEvent);
      const fingerprints = resourceOf(this.#host, "fingerprint.db.xml");
      if (existsSync(fingerprints)) {
        this.#watcher.updateDatabase(readFileSync(fingerprints, "utf8"));
      }
    } catch (error) {
      // A program that can't tell games is still a messenger.
      this.#watcher = null;
      log("runtime", "warn", `Games watcher unavailable: ${messageOf(error)}`);
      return;
    }
    void this.#feed(this.#watcher);
  }

  async #feed(watcher: GamesWatcher): Promise<void> {
    const cache = join(this.#host.userData, detectablesFile);
    const feedFrom = (path: string) => {
      try {
        watcher.updateDetectables(readFileSync(path, "utf8"));
        return true;
      } catch {
        return false;
      }
    };
    let isFresh = false;
    try {
      isFresh = Date.now() - statSync(cache).mtimeMs < DETECTABLES_TTL_MS;
    } catch {
      // None yet.
    }
    if (!feedFrom(cache)) {
      feedFrom(resourceOf(this.#host, detectablesFile));
      isFresh = false;
    }
    // Where the list is kept up to date is a setting: without it the shipped one stays.
    const { ULMERA_DETECTABLES_URL: address } = this.#host.setup.env;
    if (isFresh || !address) return;
    try {
      const answer = await fetch(address, { headers: { Accept: "application/json" } });
      const list = await answer.text();
      if (!answer.ok) return;
      JSON.parse(list);
      writeFileSync(cache, list);
      watcher.updateDetectables(list);
    } catch {
      // The next start tries again.
    }
  }
}

/** Gives the function that makes the watcher; it waits for the toolkit to be ready. */
export function offerGames(host: Host, games: Games): () => void {
  const watcher = () => games.getGamesWatcher();
  handleIpc(host, "start_games_watcher", () => watcher()?.start());
  handleIpc(host, "stop_games_watcher", () => watcher()?.stop());
  handleIpc(host, "get_running_games", () => watcher()?.getRunningGames() ?? [], {
    isRecorded: false,
  });
  handleIpc(host, "set_game_exclusions", (data) => {
    const paths = isRecord(data) ? data.paths : undefined;
    if (!Array.isArray(paths)) return;
    watcher()?.setExclusions(paths.filter((path) => typeof path === "string"));
  });
  handleIpc(host, "update_games_watcher_nvidia_database", (data): 1 => {
    if (isRecord(data) && typeof data.xmlContent === "string") {
      watcher()?.updateDatabase(data.xmlContent);
    }
    return 1;
  });
  return () =>
    games.bootstrapGamesWatcher((game, isStarted) => {
      host.log("runtime", "info", "Native GamesWatcher changed", { started: isStarted });
      tellPages(host, isStarted ? "gameStarted" : "gameStopped", game);
    });
}
