/*
 * Converts references to sync streams between three forms: the plain `StreamRef`, a string for
 * maps and logs, and the protobuf key for the wire. Each pair of functions must stay in step, so a
 * new kind needs a branch in both switches.
 */
import { create } from "@bufbuild/protobuf";
import { type StreamKey, StreamKeySchema } from "@proto/ulmera/v1/events/keys_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";

export { NIL_UUID, randomUuid, uuidFromString, uuidToString } from "@/schema/ids";

/** One stream of sync events; `id` is empty for the user's own. */
export type StreamRef = { kind: "user" | "chat" | "timeline"; id: string };

export const USER_STREAM: StreamRef = { kind: "user", id: "" };
export const chatStream = (id: string): StreamRef => ({ kind: "chat", id });
export const timelineStream = (id: string): StreamRef => ({ kind: "timeline", id });

/** The key of a stream in maps of cursors and in logs. */
export const streamKeyString = ({ kind, id }: StreamRef): string => `${kind}:${id}`;

/** The stream that such a key is of. */
export function streamOfKey(key: string): StreamRef {
  // `user:` splits into `user` and an empty id, which restores the user's stream. The cast checks
  // nothing, so the key must come from `streamKeyString`.
  const [kind, id] = key.split(":") as [StreamRef["kind"], string];
  return { kind, id };
}

/**
 * The user's stream has no id to send, so its value is an empty message.
 */
export function toStreamKey({ kind, id }: StreamRef): StreamKey {
  switch (kind) {
    case "user":
      return create(StreamKeySchema, { key: { case: "user", value: {} } });
    case "chat":
      return create(StreamKeySchema, {
        key: { case: "chat", value: { chatId: uuidFromString(id) } },
      });
    case "timeline":
      return create(StreamKeySchema, {
        key: { case: "timeline", value: { timelineId: uuidFromString(id) } },
      });
  }
}

/**
 * Gives null for a missing key, an unset case or an id that `uuidToString` turns into null, so
 * callers must handle it.
 */
export function fromStreamKey(streamKey: StreamKey | undefined | null): StreamRef | null {
  const key = streamKey?.key;
  switch (key?.case) {
    case "user":
      return USER_STREAM;
    case "chat": {
      const id = uuidToString(key.value.chatId);
      return id === null ? null : chatStream(id);
    }
    case "timeline": {
      const id = uuidToString(key.value.timelineId);
      return id === null ? null : timelineStream(id);
    }
    default:
      return null;
  }
}
