import {
  type DescEnum,
  type DescField,
  type DescMessage,
  fromBinary,
  type MessageShape,
  ScalarType,
} from "@bufbuild/protobuf";
import { BinaryReader, WireType } from "@bufbuild/protobuf/wire";
import { MediaFile_AudioMetaSchema } from "@proto/ulmera/v1/domain/media_pb";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import {
  SyncRequest_PresenceSubscribeSchema,
  SyncRequest_UnsubscribeSchema,
} from "@proto/ulmera/v1/events/service_pb";
import { SubmitFeedbackRequestSchema } from "@proto/ulmera/v1/feedback/service_pb";
import { CommitBotCursorsRequestSchema } from "@proto/ulmera/v1/rpc/bot_pb";
import { UpsertFolderRequestSchema } from "@proto/ulmera/v1/rpc/chat_pb";
import { SearchMessagesRequestSchema } from "@proto/ulmera/v1/rpc/timeline_pb";
import { UpdateSettingsRequestSchema } from "@proto/ulmera/v1/rpc/user_pb";
import { roomFor } from "../core/limits";
import { invalid, Refusal } from "../core/refusals";

const STREAMS = 20_000;

/** The fields that need more room than others of their kind; the length of a list, not of its texts. */
const larger = new Map<DescField, number>([
  [FormattedTextSchema.field.text, 32_768],
  [FormattedTextSchema.field.entities, 4000],
  [SearchMessagesRequestSchema.field.query, 32_768],
  [SubmitFeedbackRequestSchema.field.contextJson, 65_536],
  // They come from the file and are shortened.
  [MediaFile_AudioMetaSchema.field.title, 65_536],
  [MediaFile_AudioMetaSchema.field.performer, 65_536],
  [UpdateSettingsRequestSchema.field.app, 262_144],
  [UpsertFolderRequestSchema.field.chatIds, STREAMS],
  [CommitBotCursorsRequestSchema.field.cursors, STREAMS],
  [SyncRequest_UnsubscribeSchema.field.streams, STREAMS],
  // Too many people have an answer of their own.
  [SyncRequest_PresenceSubscribeSchema.field.userIds, STREAMS],
]);

/** Times end with the calendar; the one exception stands for "for ever". */
const EARLIEST = BigInt(Date.parse("0001-01-01"));
const LATEST = BigInt(Date.UTC(9999, 0));
const FOR_EVER = 2n ** 63n - 1n;

/** Looks at one value and leaves the reader behind it. */
type Look = (reader: BinaryReader) => void;
type FieldCheck = { name: string; isList: boolean; most: number; wire: WireType; look: Look };
/** By the numbers of the fields. */
type MessageCheck = ReadonlyMap<number, FieldCheck>;

/**
 * Reads a request as the schema means it. Before anything is made of it, its bytes are held against the
 * limits, and what the wire lets through and the schema doesn't is refused: ids of another length would
 * pass for "none" and so create or clear, and values that an enum hasn't got would be kept. Fields that
 * the schema doesn't know are left out.
 */
export function readRequest<Schema extends DescMessage>(
  schema: Schema,
  payload: Uint8Array,
): MessageShape<Schema> {
  if (payload.length > roomFor.request) throw invalid("the request is too long");
  try {
    lookThrough(checkOf(schema), new BinaryReader(payload), payload.length);
    return fromBinary(schema, payload, { readUnknownFields: false });
  } catch (error) {
    throw unreadable(error);
  }
}

/** What the sender hears of it when reading their request failed. */
export const unreadable = (error: unknown): Refusal =>
  error instanceof Refusal ? error : invalid("the request can't be read");

function lookThrough(check: MessageCheck, reader: BinaryReader, length: number): void {
  const end = reader.pos + length;
  if (end > reader.len) throw new RangeError("the message is cut off");
  const counts: number[] = [];
  while (reader.pos < end) {
    const [number, wire] = reader.tag();
    const field = check.get(number);
    if (!field) {
      reader.skip(wire, number);
      continue;
    }
    // The numbers of a list lie together, as a rule.
    const isPacked = field.isList && wire !== field.wire && wire === WireType.LengthDelimited;
    if (wire !== field.wire && !isPacked) throw new Error("the type is another one");
    const last = isPacked ? reader.uint32() + reader.pos : reader.pos + 1;
    while (reader.pos < last) {
      const entries = (counts[number] ?? 0) + 1;
      if (entries > field.most) throw invalid(`${field.name}: more than ${field.most} entries`);
      counts[number] = entries;
      field.look(reader);
    }
  }
}

const checks = new Map<DescMessage, Map<number, FieldCheck>>();

/** Made when a message is met for the first time. */
function checkOf(schema: DescMessage): MessageCheck {
  const known = checks.get(schema);
  if (known) return known;
  const check = new Map<number, FieldCheck>();
  checks.set(schema, check);
  for (const field of schema.fields) {
    const isList = field.fieldKind === "list";
    const entries = isList ? (larger.get(field) ?? roomFor.list) : 1;
    check.set(field.number, { name: field.name, isList, most: entries, ...valueCheck(field) });
  }
  return check;
}

function valueCheck(field: DescField): Pick<FieldCheck, "wire" | "look"> {
  const { name, message, scalar } = field;
  const room = field.fieldKind === "list" ? undefined : larger.get(field);
  if (message === UuidSchema) return { wire: WireType.LengthDelimited, look: lookAtId };
  if (message) {
    const look: Look = (reader) => lookThrough(checkOf(message), reader, reader.uint32());
    return { wire: WireType.LengthDelimited, look };
  }
  if (field.enum) return { wire: WireType.Varint, look: knownValue(name, field.enum) };
  switch (scalar) {
    case ScalarType.STRING:
      return { wire: WireType.LengthDelimited, look: shortText(name, room ?? roomFor.text) };
    case ScalarType.BYTES:
      return { wire: WireType.LengthDelimited, look: fewBytes(name, room ?? roomFor.bytes) };
    case ScalarType.INT64:
      if (name.endsWith("_ms")) return { wire: WireType.Varint, look: possibleTime(name) };
      break;
    case ScalarType.DOUBLE:
    case ScalarType.FIXED64:
    case ScalarType.SFIXED64:
      return { wire: WireType.Bit64, look: (reader) => reader.skip(WireType.Bit64) };
    case ScalarType.FLOAT:
    case ScalarType.FIXED32:
    case ScalarType.SFIXED32:
      return { wire: WireType.Bit32, look: (reader) => reader.skip(WireType.Bit32) };
  }
  return { wire: WireType.Varint, look: (reader) => reader.skip(WireType.Varint) };
}

/** An id is one field of 16 bytes, with a byte before that names it and one with its length. */
const ID_BYTES = 16;
const lookAtId: Look = (reader) => {
  const length = reader.uint32();
  if (length !== ID_BYTES + 2 || reader.tag()[0] !== 1 || reader.uint32() !== ID_BYTES) {
    throw invalid(`an id has ${ID_BYTES} bytes`);
  }
  reader.pos += ID_BYTES;
};

const knownValue =
  (name: string, { value }: DescEnum): Look =>
  (reader) => {
    if (!value[reader.int32()]) throw invalid(`${name}: no such value`);
  };

const fewBytes =
  (name: string, longest: number): Look =>
  (reader) => {
    const length = reader.uint32();
    if (length > longest) throw invalid(`${name}: more than ${longest} bytes`);
    reader.pos += length;
  };

const possibleTime =
  (name: string): Look =>
  (reader) => {
    const time = BigInt(reader.int64());
    if (time < EARLIEST || (time > LATEST && time !== FOR_EVER)) {
      throw invalid(`${name}: no such time`);
    }
  };

/** Also with signs between them that nobody sees, which end no letter. */
const pileOfMarks = new RegExp(`(?:\\p{M}\\p{Cf}*){${roomFor.marks + 1}}`, "u");
const utf8 = new TextDecoder();

const shortText =
  (name: string, longest: number): Look =>
  (reader) => {
    const bytes = reader.bytes();
    // A code unit takes up to three bytes, and a mark at least two.
    const isLong = bytes.length > 3 * longest;
    const text = isLong || bytes.length <= 2 * roomFor.marks ? "" : utf8.decode(bytes);
    if (isLong || text.length > longest) throw invalid(`${name}: more than ${longest} characters`);
    if (text.length < bytes.length && pileOfMarks.test(text)) {
      throw invalid(`${name}: more than ${roomFor.marks} marks on one letter`);
    }
  };
