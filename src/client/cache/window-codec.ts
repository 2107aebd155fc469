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
import { type Codec, jsonCodec } from "./codecs";

type StoredWindow = {
  slices: Uint8Array[][];
  active: number;
  messages: Uint8Array[];
  reactions: Record<string, Uint8Array>;
  polls: Record<string, Uint8Array>;
  todos: Record<string, Uint8Array>;
  threadMetas: Record<string, Uint8Array>;
  myPollVotes: Record<string, Uint8Array>;
  atTail: boolean;
  hasOlder: boolean;
};

const packMap = <Schema extends DescMessage>(
  schema: Schema,
  map: ReadonlyMap<string, MessageShape<Schema>>,
) => Object.fromEntries([...map].map(([key, record]) => [key, toBinary(schema, record)]));

const unpackMap = <Schema extends DescMessage>(
  schema: Schema,
  stored: Record<string, Uint8Array>,
): Map<string, MessageShape<Schema>> =>
  new Map(Object.entries(stored).map(([key, bytes]) => [key, fromBinary(schema, bytes)]));

const packMessages = (messages: TimelineWindow["messages"]) =>
  messages.map((message) => toBinary(MessageSchema, message));

const json = jsonCodec<StoredWindow>();

export const windowCodec: Codec<TimelineWindow> = {
  encode: (window) =>
    json.encode({
      slices: window.slices.map((slice) => packMessages(slice.messages)),
      active: window.active,
      messages: packMessages(window.messages),
      reactions: packMap(ReactionSchema, window.reactions),
      polls: packMap(PollSchema, window.polls),
      todos: packMap(TodoSchema, window.todos),
      threadMetas: packMap(ThreadMetaSchema, window.threadMetas),
      myPollVotes: packMap(PollVoteSchema, window.myPollVotes),
      atTail: window.atTail,
      hasOlder: window.hasOlder,
    }),
  decode(bytes) {
    const stored = json.decode(bytes);
    const slices = stored.slices.map((slice) => ({
      messages: slice.map((message) => fromBinary(MessageSchema, message)),
    }));
    return {
      slices,
      active: stored.active,
      // The same list as the slice's, not a second copy of every message.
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
