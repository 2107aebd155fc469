import type { MessageInitShape } from "@bufbuild/protobuf";
import { type ActivitySchema, ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import { ulmeraOrNull } from "@/client/current-client";
import { hasDesktopBridge, supportsGamesWatcher } from "@/lib/desktop";
import type { RunningGame } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import { once } from "@/lib/once";
import { parseJson } from "@/lib/parse-json";
import { SingleFlight } from "@/lib/single-flight";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";
import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { pageLog } from "@/telemetry/page-log";

/** A program that the user doesn't want to be shown as a game. */
export type GameExclusion = {
  readonly path: string;
  readonly name: string;
  readonly iconBase64: string;
  readonly excludedAt: number;
};

const pollMs = 1000;
/** Tells the service that the same games still run. */
const repeatMs = 15_000;

/** The one that fills the screen first, then the latest. */
export const runningGames = new ValueStore<readonly RunningGame[]>([]);
export const foregroundGame = derived(() => runningGames.get()[0] ?? null);

export const gameExclusions = new PersistedValue<readonly GameExclusion[]>(
  "ulmera:game-exclusions",
  {
    parse(text) {
      const stored = parseJson(text);
      return Array.isArray(stored) ? stored : [];
    },
    format: JSON.stringify,
  },
);

function pushExclusions(): void {
  if (!hasDesktopBridge) return;
  const paths = gameExclusions.get().map(({ path }) => path);
  invokeDesktop("set_game_exclusions", { paths }).catch(() => {});
}

export function addGameExclusion(exclusion: GameExclusion): void {
  const all = gameExclusions.get();
  if (!all.some(({ path }) => path === exclusion.path)) gameExclusions.set([exclusion, ...all]);
  pushExclusions();
}

export function removeGameExclusion(path: string): void {
  gameExclusions.set(gameExclusions.get().filter((exclusion) => exclusion.path !== path));
  pushExclusions();
}

const isRunningGame = (value: unknown): value is RunningGame =>
  isRecord(value) &&
  typeof value.name === "string" &&
  typeof value.iconBase64 === "string" &&
  typeof value.startTime === "number";

const fail = (what: string) => (error: unknown) =>
  pageLog("web", "error", `[activity] ${what} failed`, { err: String(error) });

export async function refreshRunningGames(): Promise<void> {
  try {
    // Asked every second: as operations they would be all that error reports remember.
    const answer = await globalThis.desktopBridge?.invoke("get_running_games");
    if (!Array.isArray(answer)) return;
    const games = answer
      .filter(isRunningGame)
      .sort(
        (a, b) =>
          Number(b.isForegroundFullscreen ?? false) - Number(a.isForegroundFullscreen ?? false) ||
          b.startTime - a.startTime,
      );
    runningGames.set(games);
  } catch (error) {
    fail("refresh running games")(error);
  }
}

/** Changes with the picture; short enough to be compared by the service. */
export function iconHash(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index++) {
    hash = (Math.imul(hash, 33) + text.charCodeAt(index)) | 0;
  }
  return (hash >>> 0).toString(36);
}

const activityOf = (game: RunningGame): MessageInitShape<typeof ActivitySchema> => ({
  type: ActivityType.PLAYING,
  name: game.name,
  clientAppKey: game.name,
  clientIconHash: game.iconBase64 ? iconHash(game.iconBase64) : undefined,
  foreground: game.isForegroundFullscreen ?? false,
  timestamps: { startedAtMs: BigInt(Math.floor(game.startTime * 1000)) },
});

const iconUploads = new SingleFlight<void>();

/** Gives the service the picture of a game that it doesn't know yet. */
export function uploadGameIcon({ name, iconBase64 }: RunningGame): Promise<void> {
  const hash = iconHash(iconBase64);
  return iconUploads.run(`${name}:${hash}`, async () => {
    const client = ulmeraOrNull();
    if (!client) return;
    try {
      const bytes = Uint8Array.from(atob(iconBase64), (character) => character.charCodeAt(0));
      const blob = new Blob([bytes], { type: "image/png" });
      const file = await client.media.upload({ blob, mime: "image/png", fileName: `${name}.png` });
      await client.activity.setApplicationIcon(name, name, uuidToString(file.id) ?? "", hash);
    } catch (error) {
      fail("upload app icon")(error);
    }
  });
}

let lastPush = { key: "", at: Number.NEGATIVE_INFINITY };

/** Shows others what the user plays: at once when that changes, else now and then. */
export async function pushGameActivities(games: readonly RunningGame[]): Promise<void> {
  const client = ulmeraOrNull();
  const key = games.map(({ name, startTime }) => `${name}:${startTime}`).join("|");
  const now = Date.now();
  if (!client || (key === lastPush.key && now - lastPush.at < repeatMs)) return;
  lastPush = { key, at: now };
  try {
    const { needsIcon } = await client.activity.set(games.map(activityOf));
    for (const game of games) {
      if (game.iconBase64 && needsIcon.includes(game.name)) void uploadGameIcon(game);
    }
  } catch (error) {
    fail("push")(error);
  }
}

/** Watches for games as long as the page lives. */
export const startGamesWatcher = once(() => {
  if (!hasDesktopBridge || !supportsGamesWatcher) return;
  invokeDesktop("start_games_watcher").catch(fail("start"));
  pushExclusions();
  runningGames.listen((games) => void pushGameActivities(games));
  void refreshRunningGames();
  setInterval(() => void refreshRunningGames(), pollMs);
});

export function useRunningGames(): readonly RunningGame[] {
  startGamesWatcher();
  return useValue(runningGames);
}
