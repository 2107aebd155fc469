/*
 * Shows other users which games run on this desktop. Once a second it asks the desktop bridge,
 * sorts the well-formed entries and sets them in a store, whose listener pushes them to the
 * service. A push is skipped while the games are the same and the last one is under 15 seconds
 * old. The answer names the games whose icons the service wants. Failures are logged, and the
 * polling goes on.
 */
import type { MessageInitShape } from "@bufbuild/protobuf";
import { type ActivitySchema, ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import { ulmeraOrNull } from "@/client/current-client";
import type { RunningGame } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import { SingleFlight } from "@/lib/single-flight";
import type { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { pageLog } from "@/telemetry/page-log";

type RunningGames = ValueStore<readonly RunningGame[]>;

const pollMs = 1000;
/** Tells the service that the same games still run. */
const repeatMs = 15_000;

const isRunningGame = (value: unknown): value is RunningGame =>
  isRecord(value) &&
  typeof value.name === "string" &&
  typeof value.iconBase64 === "string" &&
  typeof value.startTime === "number";

const fail = (what: string) => (error: unknown) =>
  pageLog("web", "error", `[activity] ${what} failed`, { err: String(error) });

async function refresh(running: RunningGames): Promise<void> {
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
    // Set on every poll, even with the same games: the listener has to run for the 15-second
    // repeat to be noticed.
    running.set(games);
  } catch (error) {
    fail("refresh running games")(error);
  }
}

/** Changes with the picture; short enough to be compared by the service. */
function iconHash(text: string): string {
  let hash = 5381;
  for (let index = 0; index < text.length; index++) {
    // Math.imul and `| 0` keep the number within 32 bits. For "a" it is 5381 * 33 + 97 = 177670,
    // which is returned as "3t3a" in base 36.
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
function uploadGameIcon({ name, iconBase64 }: RunningGame): Promise<void> {
  // Part of the key, so a changed picture of the same game gets an upload of its own.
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

/**
 * Being infinitely long ago, it lets the first push through even without games, when the key is
 * empty too.
 */
let lastPush = { key: "", at: Number.NEGATIVE_INFINITY };

/** Shows others what the user plays: at once when that changes, else now and then. */
async function pushGameActivities(games: readonly RunningGame[]): Promise<void> {
  const client = ulmeraOrNull();
  // Follows the order of the games, so one that moves to the front by filling the screen also
  // counts as a change.
  const key = games.map(({ name, startTime }) => `${name}:${startTime}`).join("|");
  const now = Date.now();
  if (!client || (key === lastPush.key && now - lastPush.at < repeatMs)) return;
  // Noted before the request, so the next poll doesn't send the same games again while it is under
  // way.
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

export function watchGames(running: RunningGames): void {
  invokeDesktop("start_games_watcher").catch(fail("start"));
  running.listen((games) => void pushGameActivities(games));
  void refresh(running);
  setInterval(() => void refresh(running), pollMs);
}
