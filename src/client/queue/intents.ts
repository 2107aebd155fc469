import { type Draft, DraftSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { OperationTelemetry } from "@/telemetry/operations";
import { type Codec, jsonCodec, protoCodec } from "../cache/codecs";
import type { CacheStorage } from "../cache/storage";
import { IntentQueue } from "./intent-queue";

/** How each kind of intent reaches the service. */
export type IntentSenders = {
  sendMarkRead(timelineId: string, msgId: bigint): Promise<void>;
  sendDraft(timelineId: string, draft: Draft): Promise<void>;
  sendSetReactions(timelineId: string, msgId: bigint, emojis: readonly string[]): Promise<void>;
};

export type Intents = ReturnType<typeof createIntents>;

export const reactionKey = (timelineId: string, msgId: bigint): string => `${timelineId}:${msgId}`;

/** The intents of a user, kept in this storage until the service has taken them. */
export function createIntents(
  storage: CacheStorage,
  senders: IntentSenders,
  telemetry: OperationTelemetry,
) {
  const queue = <Value>(
    kind: string,
    tableName: string,
    codec: Codec<Value>,
    send: (key: string, value: Value) => Promise<void>,
  ) => {
    const [table, contextTable] = [storage.table(tableName), storage.table("kv")];
    return new IntentQueue({ kind, table, codec, contextTable, telemetry, send });
  };
  return {
    /** By timeline: the last message read. */
    reads: queue("read", "readIntents", jsonCodec<bigint>(), senders.sendMarkRead),
    /** By timeline. Not stored with the world's drafts, which outlive their delivery. */
    draftIntents: queue("draft", "draftIntents", protoCodec(DraftSchema), senders.sendDraft),
    /** By `reactionKey`: the user's emojis, none to take them back. */
    reactionIntents: queue(
      "reaction",
      "reactionIntents",
      jsonCodec<readonly string[]>(),
      (key, emojis) => {
        const colon = key.lastIndexOf(":");
        const msgId = BigInt(key.slice(colon + 1));
        return senders.sendSetReactions(key.slice(0, colon), msgId, emojis);
      },
    ),
  };
}
