import type {
  Message,
  Poll,
  PollVote,
  Reaction,
  ThreadMeta,
  Todo,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { clamp } from "@/lib/clamp";

/** A run of messages with consecutive ids, rising. */
export type WindowSlice = { readonly messages: readonly Message[] };

/**
 * The part of a timeline's history that the client holds. Slices are never empty, lie in the order
 * of their ids and never touch; `messages`, `atTail` and `hasOlder` describe the active one and come
 * from `refreshWindowView` alone. Maps are keyed by the message id, those of reactions and votes by
 * it, ":" and the user or option.
 */
export type TimelineWindow = {
  readonly slices: readonly WindowSlice[];
  readonly active: number;
  readonly messages: readonly Message[];
  readonly reactions: ReadonlyMap<string, Reaction>;
  readonly polls: ReadonlyMap<string, Poll>;
  readonly todos: ReadonlyMap<string, Todo>;
  readonly threadMetas: ReadonlyMap<string, ThreadMeta>;
  readonly myPollVotes: ReadonlyMap<string, PollVote>;
  readonly atTail: boolean;
  readonly hasOlder: boolean;
};

export const firstIdOf = ({ messages }: WindowSlice): bigint => messages[0]?.msgId ?? 0n;
export const lastIdOf = ({ messages }: WindowSlice): bigint => messages.at(-1)?.msgId ?? 0n;

export const holdsMessage = (slice: WindowSlice, msgId: bigint): boolean =>
  firstIdOf(slice) <= msgId && msgId <= lastIdOf(slice);

/** The loaded message with this id, in whichever part of the history. Ids are consecutive there. */
export function loadedMessage(window: TimelineWindow, msgId: bigint): Message | undefined {
  const slice = window.slices.find((candidate) => holdsMessage(candidate, msgId));
  return slice?.messages[Number(msgId - firstIdOf(slice))];
}

export const emptyWindow = (): TimelineWindow => ({
  slices: [],
  active: 0,
  messages: [],
  reactions: new Map(),
  polls: new Map(),
  todos: new Map(),
  threadMetas: new Map(),
  myPollVotes: new Map(),
  atTail: false,
  hasOlder: true,
});

export type WindowMapName = "reactions" | "polls" | "todos" | "threadMetas" | "myPollVotes";
/** The map, the key in it, and what is to stand there; undefined for nothing. */
export type WindowEntry<Name extends WindowMapName> = [
  name: Name,
  key: string,
  row: (TimelineWindow[Name] extends ReadonlyMap<string, infer Row> ? Row : never) | undefined,
];

/** The window with one entry of one of its maps changed; the other maps stay the same. */
export function withEntry<Name extends WindowMapName>(
  window: TimelineWindow,
  ...[name, key, row]: WindowEntry<Name>
): TimelineWindow {
  if (window[name].get(key) === row) return window;
  const changed = new Map<string, unknown>(window[name]);
  if (row === undefined) changed.delete(key);
  else changed.set(key, row);
  return { ...window, [name]: changed };
}

/** The window with its derived fields recomputed for the timeline's last message id. */
export function refreshWindowView(window: TimelineWindow, lastMsgId: bigint): TimelineWindow {
  const active = clamp(window.active, 0, window.slices.length - 1);
  const messages = window.slices[active]?.messages ?? [];
  const first = messages[0];
  const last = messages.at(-1);
  if (!first || !last) {
    return { ...window, active: 0, messages, atTail: lastMsgId === 0n, hasOlder: lastMsgId > 0n };
  }
  return {
    ...window,
    active,
    messages,
    atTail: last.msgId >= lastMsgId,
    hasOlder: first.msgId > 1n,
  };
}

/** Maps every message of every slice, one to one. Slices without a change keep their identity. */
export function mapWindowMessages(
  window: TimelineWindow,
  lastMsgId: bigint,
  map: (message: Message) => Message,
): TimelineWindow {
  const slices = window.slices.map((slice) => {
    const messages = slice.messages.map(map);
    return messages.every((message, index) => message === slice.messages[index])
      ? slice
      : { messages };
  });
  return refreshWindowView({ ...window, slices }, lastMsgId);
}

/** Replaces one message. A window that doesn't hold it, or whose message stays, is given back. */
export function mapWindowMessage(
  window: TimelineWindow,
  lastMsgId: bigint,
  msgId: bigint,
  map: (message: Message) => Message,
): TimelineWindow {
  const index = window.slices.findIndex((slice) => holdsMessage(slice, msgId));
  const slice = window.slices[index];
  if (!slice) return window;
  // Ids are consecutive within a slice.
  const place = Number(msgId - firstIdOf(slice));
  const message = slice.messages[place];
  const mapped = message && map(message);
  if (!mapped || mapped === message) return window;
  const slices = window.slices.with(index, { messages: slice.messages.with(place, mapped) });
  return refreshWindowView({ ...window, slices }, lastMsgId);
}

export const windowMessages = (window: TimelineWindow): Message[] =>
  window.slices.flatMap((slice) => slice.messages);
