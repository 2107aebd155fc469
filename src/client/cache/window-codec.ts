/*
 * Turns a timeline window into bytes for the cache and back. Each protobuf record is first written
 * in its binary form, since `JSON.stringify` throws on bigint fields such as message ids, and the
 * whole becomes UTF-8 JSON. `encode` and `decode` have to mirror each other field by field,
 * because the parsed JSON isn't checked against `StoredWindow`.
 */
import { type DescMessage, fromBinary, type MessageShape, toBinary } from "@bufbuild/protobuf";
import {
  MessageSchema,
  PollSchema,
  PollVoteSchema,
  ReactionSchema,
  ThreadMetaSchema,
  TodoSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import type { TimelineWindow } from "../world/timeline-window";
import { bytesFromJson, bytesToJson, type Codec, type JsonBytes } from "./codecs";

/** The messages in view are those of the active slice, and aren't stored twice. */
type StoredWindow = {
  slices: JsonBytes[][];
  /**
   * An index into `slices`, so their order has to survive storing.
   */
  active: number;
  reactions: Record<string, JsonBytes>;
  polls: Record<string, JsonBytes>;
  todos: Record<string, JsonBytes>;
  threadMetas: Record<string, JsonBytes>;
  myPollVotes: Record<string, JsonBytes>;
  atTail: boolean;
  hasOlder: boolean;
};

const pack = <Schema extends DescMessage>(schema: Schema, record: MessageShape<Schema>) =>
  bytesToJson(toBinary(schema, record));

/**
 * The order of the map may change: a plain object lists integer keys first and ascending, so keys
 * "12", "3" come back as "3", "12".
 */
const packMap = <Schema extends DescMessage>(
  schema: Schema,
  map: ReadonlyMap<string, MessageShape<Schema>>,
) => Object.fromEntries([...map].map(([key, record]) => [key, pack(schema, record)]));

/**
 * One record that `fromBinary` can't read throws, and the whole window fails to decode.
 */
const unpackMap = <Schema extends DescMessage>(
  schema: Schema,
  stored: Record<string, JsonBytes>,
): Map<string, MessageShape<Schema>> =>
  new Map(
    Object.entries(stored).map(([key, bytes]) => [key, fromBinary(schema, bytesFromJson(bytes))]),
  );

/** The JSON of `jsonCodec`, written and read without a look at every member: there are thousands. */
export const windowCodec: Codec<TimelineWindow> = {
  encode(window) {
    const stored: StoredWindow = {
      slices: window.slices.map(({ messages }) => messages.map((one) => pack(MessageSchema, one))),
      active: window.active,
      reactions: packMap(ReactionSchema, window.reactions),
      polls: packMap(PollSchema, window.polls),
      todos: packMap(TodoSchema, window.todos),
      threadMetas: packMap(ThreadMetaSchema, window.threadMetas),
      myPollVotes: packMap(PollVoteSchema, window.myPollVotes),
      atTail: window.atTail,
      hasOlder: window.hasOlder,
    };
    return new TextEncoder().encode(JSON.stringify(stored));
  },
  decode(bytes) {
    const stored: StoredWindow = JSON.parse(new TextDecoder().decode(bytes));
    const slices = stored.slices.map((slice) => ({
      messages: slice.map((message) => fromBinary(MessageSchema, bytesFromJson(message))),
    }));
    // `messages` is the very array of the active slice, not a copy. An index without a slice gives
    // an empty list.
    return {
      slices,
      active: stored.active,
      messages: slices[stored.active]?.messages ?? [],
      reactions: unpackMap(ReactionSchema, stored.reactions),
      polls: unpackMap(PollSchema, stored.polls),
      todos: unpackMap(TodoSchema, stored.todos),
      threadMetas: unpackMap(ThreadMetaSchema, stored.threadMetas),
      myPollVotes: unpackMap(PollVoteSchema, stored.myPollVotes),
      atTail: stored.atTail,
      hasOlder: stored.hasOlder,
    };
  },
};
