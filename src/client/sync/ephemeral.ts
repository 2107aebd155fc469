/*
 * Routes events that are not kept for later: typing and shown calls change the world's tables, the
 * news cases and the rest go to hooks. A typing entry is written with its own expiry time, and a
 * timer started by the table itself takes it out again. So whoever uses this must also run the
 * pruning, or entries stay in the table after their time. The caller's clock has to be epoch
 * milliseconds, because pruning compares the expiry with `Date.now()`.
 */
import type { EphemeralEvent } from "@proto/ulmera/v1/events/ephemeral_pb";
import { uuidToString } from "@/schema/ids";
import { fromStreamKey } from "@/wire/ids";
import { putRow } from "../world/appliers/rows";
import type { World } from "../world/world";
import type { SyncHooks } from "./sync-hooks";

const TYPING_MS = 6000;
const TYPING_PRUNE_MS = 1000;

/** Handles what counts only now; times are epoch milliseconds. */
export function applyEphemeral(
  world: World,
  event: EphemeralEvent,
  hooks: SyncHooks,
  nowMs: number,
): void {
  const { kind } = event;
  switch (kind.case) {
    case "typing":
      noteTyping(world, event, nowMs);
      break;
    case "newsPublished":
      if (kind.value.post) hooks.onNewsPublished?.(kind.value.post);
      break;
    case "newsChanged":
      if (kind.value.post) hooks.onNewsChanged?.(kind.value.post);
      break;
    case "newsRemoved": {
      const postId = uuidToString(kind.value.id);
      if (postId !== null) hooks.onNewsRemoved?.(postId);
      break;
    }
    case "callShown": {
      const { call, participants, bundle } = kind.value;
      // What comes along in the bundle goes in before the rows of the call.
      world.absorb(bundle);
      putRow(world.tables.calls, call?.id, call);
      putRow(world.tables.callParticipants, call?.id, participants);
      break;
    }
    default:
      hooks.onEphemeral?.(event);
  }
}

function noteTyping(world: World, { stream, kind }: EphemeralEvent, nowMs: number): void {
  if (kind.case !== "typing") return;
  const ref = fromStreamKey(stream);
  const userId = uuidToString(kind.value.userId);
  if (ref?.kind !== "timeline" || userId === null || userId === world.selfId.get()) return;
  // The user's older entry is left out, so each user is listed once and a repeated event moves the
  // expiry on: noted at 10,000 and again at 13,000, it ends at 19,000.
  const others = (world.tables.typing.get(ref.id) ?? []).filter((entry) => entry.userId !== userId);
  const entry = { userId, kind: kind.value.kind, expiresAtMs: nowMs + TYPING_MS };
  world.tables.typing.setKey(ref.id, [...others, entry]);
}

/** Forgets those who stopped typing; lists in which nobody did stay as they are. */
function pruneTyping({ tables: { typing } }: World, nowMs: number): void {
  // Copied first, since the loop deletes and replaces keys of the same table. An entry that
  // expires exactly at `nowMs` is already gone.
  for (const [timelineId, entries] of [...typing.entries()]) {
    const active = entries.filter(({ expiresAtMs }) => expiresAtMs > nowMs);
    if (active.length === 0) typing.delKey(timelineId);
    else if (active.length < entries.length) typing.setKey(timelineId, active);
  }
}

/** Looks after them once a second, while there are any. Answers how to stop. */
export function keepTypingPruned(world: World): () => void {
  const { typing } = world.tables;
  let timer: ReturnType<typeof setInterval> | undefined;
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
  };
  // Deleting the last key brings the size to 0, which stops the timer; `??=` keeps further changes
  // from starting a second one.
  const stopListening = typing.subscribe(({ size }) => {
    if (size === 0) stop();
    else timer ??= setInterval(() => pruneTyping(world, Date.now()), TYPING_PRUNE_MS);
  });
  return () => {
    stopListening();
    stop();
  };
}
