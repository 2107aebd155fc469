import {
  firstIdOf,
  holdsMessage,
  lastIdOf,
  type TimelineWindow,
  type WindowSlice,
} from "../world/timeline-window";

/** Windows of up to so many messages are stored whole. */
const MOST_MESSAGES = 2000;
/** Of longer ones so many messages of each slice's end, and so many on each side of the reader. */
const AT_END = 200;
const AROUND_READER = 100;

/** Some lists of a slice's messages, none of them touching the next. */
function partsOf(slice: WindowSlice, readerMsgId: bigint): WindowSlice[] {
  const { messages } = slice;
  const endStart = Math.max(0, messages.length - AT_END);
  const reader = holdsMessage(slice, readerMsgId) ? Number(readerMsgId - firstIdOf(slice)) : -1;
  if (reader < 0) return [{ messages: messages.slice(endStart) }];
  const [start, end] = [Math.max(0, reader - AROUND_READER), reader + AROUND_READER + 1];
  if (end >= endStart) return [{ messages: messages.slice(Math.min(start, endStart)) }];
  return [{ messages: messages.slice(start, end) }, { messages: messages.slice(endStart) }];
}

/**
 * What is worth storing of a window: a long one changes with every message as a short one does. The
 * rest is loaded again when somebody scrolls there.
 */
export function excerptOf(window: TimelineWindow, readerMsgId: bigint): TimelineWindow {
  const count = window.slices.reduce((sum, { messages }) => sum + messages.length, 0);
  if (count <= MOST_MESSAGES) return window;
  const slices = window.slices.flatMap((slice) => partsOf(slice, readerMsgId));
  const shown = window.slices[window.active];
  const end = shown && lastIdOf(shown);
  const isShown = (slice: WindowSlice) =>
    shown !== undefined && holdsMessage(shown, firstIdOf(slice));
  const withReader = slices.findIndex(
    (slice) => isShown(slice) && holdsMessage(slice, readerMsgId),
  );
  const withEnd = slices.findIndex((slice) => lastIdOf(slice) === end);
  const active = withReader >= 0 ? withReader : withEnd;
  const messages = slices[active]?.messages ?? [];

  const ids = new Set(slices.flatMap((slice) => slice.messages.map(({ msgId }) => String(msgId))));
  const ofThese = <Row>(map: ReadonlyMap<string, Row>): ReadonlyMap<string, Row> =>
    new Map([...map].filter(([key]) => ids.has(key.split(":", 1)[0] ?? "")));
  return {
    slices,
    active,
    messages,
    reactions: ofThese(window.reactions),
    polls: ofThese(window.polls),
    todos: ofThese(window.todos),
    threadMetas: ofThese(window.threadMetas),
    myPollVotes: ofThese(window.myPollVotes),
    atTail: window.atTail && active === withEnd,
    hasOlder: (messages[0]?.msgId ?? 0n) > 1n,
  };
}
