/*
 * Builds an `IntentQueue` each for read marks, drafts and reactions and ties it to the world. A
 * value that is set goes through `screenOf` into the user's own changes, while the queue stores
 * and sends it; the outcome comes back through `settle`. The change functions at the end only work
 * out how a row looks with the value.
 */
import { create } from "@bufbuild/protobuf";
import {
  type Draft,
  DraftSchema,
  type Reaction,
  ReactionSchema,
  type ReadState,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { uuidFromString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import { type Codec, jsonCodec, protoCodec } from "../cache/codecs";
import type { CacheStorage } from "../cache/storage";
import { timelineTail } from "../world/appliers/messages";
import { fromMessageKey } from "../world/message-key";
import type { OwnChange, OwnChanges } from "../world/own-changes";
import { reactionRow } from "../world/own-reactions";
import type { World } from "../world/world";
import { IntentQueue, type IntentScreen } from "./intent-queue";

/** How each kind of intent reaches the service. */
export type IntentSenders = {
  /**
   * A rejection that means refusal drops the value; after any other the value is tried again, so a
   * sender may get the same one more than once.
   */
  sendMarkRead(timelineId: string, msgId: bigint): Promise<void>;
  sendDraft(timelineId: string, draft: Draft): Promise<void>;
  sendSetReactions(timelineId: string, msgId: bigint, emojis: readonly string[]): Promise<void>;
};

export type Intents = ReturnType<typeof createIntents>;

/** The intents of a user: in the world at once, and in this storage until the service has them. */
export function createIntents(
  world: World,
  storage: CacheStorage,
  senders: IntentSenders,
  telemetry: OperationTelemetry,
) {
  const { readStates, drafts } = world.tables;
  const queue = <Value>(
    kind: string,
    tableName: string,
    codec: Codec<Value>,
    send: (key: string, value: Value) => Promise<void>,
    screen: IntentScreen<Value>,
  ) => {
    // All kinds keep their traces in `kv`. The kind is part of the key there, as in
    // `telemetry.intent.read.a` and `telemetry.intent.draft.a`, so no two queues may share one.
    const [table, contextTable] = [storage.table(tableName), storage.table("kv")];
    return new IntentQueue({ kind, table, codec, contextTable, telemetry, send, screen });
  };
  return {
    /** By timeline: the last message read. */
    reads: queue(
      "read",
      "readIntents",
      jsonCodec<bigint>(),
      senders.sendMarkRead,
      screenOf(readStates.own, (timelineId, msgId) => readUpTo(world, timelineId, msgId)),
    ),
    /** By timeline. Not stored with the world's drafts, which outlive their delivery. */
    draftIntents: queue(
      "draft",
      "draftIntents",
      protoCodec(DraftSchema),
      senders.sendDraft,
      screenOf(drafts.own, (_, draft) => () => (draft.text ? draft : undefined)),
    ),
    /** By `messageKey`: the user's emojis, none to take them back. */
    reactionIntents: queue(
      "reaction",
      "reactionIntents",
      jsonCodec<readonly string[]>(),
      (key, emojis) => {
        const { timelineId, msgId } = fromMessageKey(key);
        return senders.sendSetReactions(timelineId, msgId, emojis);
      },
      screenOf(world.ownReactions, (key, emojis) => reactWith(world, key, emojis)),
    ),
  };
}

const screenOf = <Value, Row>(
  own: OwnChanges<Row>,
  changeOf: (key: string, value: Value) => OwnChange<Row>,
): IntentScreen<Value> => ({
  show: (key, value) => own.make(key, changeOf(key, value)),
  settle: (key, isTaken) => own.settle(key, isTaken),
  forgetAll: () => own.forgetAll(),
});

const readUpTo =
  (world: World, timelineId: string, lastReadMsgId: bigint): OwnChange<ReadState> =>
  (state) => {
    // An equal or lower mark leaves the row as it is, so a restored value that is behind can't
    // move it back.
    if (!state || lastReadMsgId <= state.lastReadMsgId) return state;
    // With a tail of 9 and 4 unread, a mark of 7 keeps the 4 and a mark of 9 makes it 0.
    const isAll = lastReadMsgId >= timelineTail(world, timelineId);
    return { ...state, lastReadMsgId, unreadCount: isAll ? 0 : state.unreadCount };
  };

function reactWith(world: World, key: string, emojis: readonly string[]): OwnChange<Reaction> {
  const selfId = world.selfId.get();
  // Without a user id no row can be made, so the known one stays; the queue sends the emojis all
  // the same.
  if (selfId === null) return (known) => known;
  const { timelineId, msgId } = fromMessageKey(key);
  const reaction = create(ReactionSchema, {
    timelineId: uuidFromString(timelineId),
    msgId,
    userId: uuidFromString(selfId),
    emojis: [...emojis],
    // The latest people are shown first.
    updatedAtMs: BigInt(Date.now()),
  });
  // The reaction is built once, outside this function, so its time stays the same however often
  // the change is applied.
  return () => reactionRow(reaction);
}
