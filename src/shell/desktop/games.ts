/*
 * Keeps the list of running games and the programs that shouldn't count as games. The watcher,
 * loaded apart, is handed `runningGames` to work on, and `foregroundGame` follows from its first
 * entry. Exclusions are persisted by the page, and their paths go to the host when the watcher
 * starts and after each call that adds or removes one.
 */
import { hasDesktopBridge, supportsGamesWatcher } from "@/lib/desktop";
import type { RunningGame } from "@/lib/desktop-channels";
import { once } from "@/lib/once";
import { parseJson } from "@/lib/parse-json";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";
import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { pageLog } from "@/telemetry/page-log";

/** A program that the user doesn't want to be shown as a game. */
export type GameExclusion = {
  readonly path: string;
  readonly name: string;
  readonly iconBase64: string;
  readonly excludedAt: number;
};

/** The one that fills the screen first, then the latest. */
export const runningGames = new ValueStore<readonly RunningGame[]>([]);
export const foregroundGame = derived(() => runningGames.get()[0] ?? null);

export const gameExclusions = new PersistedValue<readonly GameExclusion[]>(
  "ulmera:game-exclusions",
  {
    // Text that doesn't hold an array reads as no exclusions, so the code below has a list to work
    // on.
    parse(text) {
      const stored = parseJson(text);
      return Array.isArray(stored) ? stored : [];
    },
    format: JSON.stringify,
  },
);

/**
 * The host gets the whole list of paths each time, not what changed, so a later call makes up for
 * one that failed.
 */
function pushExclusions(): void {
  if (!hasDesktopBridge) return;
  const paths = gameExclusions.get().map(({ path }) => path);
  invokeDesktop("set_game_exclusions", { paths }).catch(() => {});
}

export function addGameExclusion(exclusion: GameExclusion): void {
  const all = gameExclusions.get();
  // The newest goes first. A path that is listed already keeps its old entry, name and icon
  // included.
  if (!all.some(({ path }) => path === exclusion.path)) gameExclusions.set([exclusion, ...all]);
  pushExclusions();
}

export function removeGameExclusion(path: string): void {
  gameExclusions.set(gameExclusions.get().filter((exclusion) => exclusion.path !== path));
  pushExclusions();
}

/** Watches for games as long as the page lives. Browsers load none of it. */
export const startGamesWatcher = once(() => {
  if (!hasDesktopBridge || !supportsGamesWatcher) return;
  // The host has to be told anew at each start: the exclusions are kept on the page's side.
  pushExclusions();
  import("./games-watcher").then(
    ({ watchGames }) => watchGames(runningGames),
    (error) => pageLog("web", "error", "[activity] load failed", { err: String(error) }),
  );
});

export function useRunningGames(): readonly RunningGame[] {
  // Runs at each rendering, and leans on `once` to start no second watcher.
  startGamesWatcher();
  return useValue(runningGames);
}
