import { create } from "@bufbuild/protobuf";
import { type Uuid, UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import { type StreamKey, StreamKeySchema } from "@proto/ulmera/v1/events/keys_pb";

/**
 * Ids travel as 16 bytes and live in the client as text. The two conversions are not alike: the
 * all-zero id reads as "none", yet requests send it to create or to clear.
 */
export const NIL_UUID = "00000000-0000-0000-0000-000000000000";

const hexOfByte = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, "0"));

function bytesToText(bytes: Uint8Array): string {
  let text = "";
  for (let index = 0; index < 16; index++) {
    if (index === 4 || index === 6 || index === 8 || index === 10) text += "-";
    text += hexOfByte[bytes[index] as number];
  }
  return text;
}

/** The id as text; null when it is absent, malformed or all zero. */
export function uuidToString(uuid: Uuid | undefined | null): string | null {
  if (uuid?.value.length !== 16) return null;
  const text = bytesToText(uuid.value);
  return text === NIL_UUID ? null : text;
}

export function uuidFromString(text: string): Uuid {
  const digits = text.replaceAll("-", "");
  if (digits.length !== 32) throw new Error(`bad uuid: ${text}`);
  const value = new Uint8Array(16);
  for (let index = 0; index < 16; index++) {
    value[index] = Number.parseInt(digits.slice(index * 2, index * 2 + 2), 16);
  }
  return create(UuidSchema, { value });
}

/** A new random id, for what the client itself names. */
export function randomUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = ((bytes[6] as number) & 0x0f) | 0x40;
  bytes[8] = ((bytes[8] as number) & 0x3f) | 0x80;
  return bytesToText(bytes);
}

/** One stream of sync events; `id` is empty for the user's own. */
export type StreamRef = { kind: "user" | "chat" | "timeline"; id: string };

export const USER_STREAM: StreamRef = { kind: "user", id: "" };
export const chatStream = (id: string): StreamRef => ({ kind: "chat", id });
export const timelineStream = (id: string): StreamRef => ({ kind: "timeline", id });

/** The key of a stream in maps of cursors and in logs. */
export const streamKeyString = ({ kind, id }: StreamRef): string => `${kind}:${id}`;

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
