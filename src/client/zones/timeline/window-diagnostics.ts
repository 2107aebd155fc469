/*
 * Sums up a window as flags, counts and the ids at the ends of its slices, with ids as strings
 * because JSON can't hold a bigint.
 */
import { firstIdOf, lastIdOf, type TimelineWindow } from "../../world/timeline-window";

/**
 * Bounds the size of the summary: of 130 slices the first 100 are described and omittedSlices is
 * 30.
 */
const MOST_SLICES = 100;

/** What telemetry is told of a window: its shape, nothing of what people wrote. */
export function windowDiagnostics(window: TimelineWindow) {
  const { slices, active, messages, atTail, hasOlder } = window;
  return {
    activeSlice: active,
    atTail,
    hasOlder,
    messageCount: messages.length,
    firstMsgId: messages[0]?.msgId.toString() ?? null,
    lastMsgId: messages.at(-1)?.msgId.toString() ?? null,
    slices: slices.slice(0, MOST_SLICES).map((slice) => ({
      count: slice.messages.length,
      firstMsgId: firstIdOf(slice).toString(),
      lastMsgId: lastIdOf(slice).toString(),
    })),
    omittedSlices: Math.max(0, slices.length - MOST_SLICES),
    reactions: window.reactions.size,
    polls: window.polls.size,
    todos: window.todos.size,
    threads: window.threadMetas.size,
    myVotes: window.myPollVotes.size,
  };
}
