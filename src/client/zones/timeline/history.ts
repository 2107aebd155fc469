/*
 * Turns one page of history from the service into an updated timeline window. The loader converts
 * the ids, asks for the page, and hands its bundle to the world. It then writes the window once,
 * with the records that go beside the messages and the messages themselves already merged. Only
 * after that does it report the user's own reactions, so that step finds the page in the window. A
 * failed request throws before anything here is written.
 */
import type { Reaction } from "@proto/ulmera/v1/domain/timeline_pb";
import { type GetHistoryResponse, HistoryDirection } from "@proto/ulmera/v1/rpc/timeline_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { timelineTail } from "../../world/appliers/messages";
import { messageKey } from "../../world/message-key";
import { emptyWindow, type TimelineWindow } from "../../world/timeline-window";
import { mergeIntoWindow } from "../../world/window-merge";
import type { World } from "../../world/world";
import type { TimelineContext } from "./context";
import { type MsgId, toMsgId, toOptionalMsgId } from "./msg-id";

const HISTORY_PAGE_LIMIT = 50;

export type HistoryQuery = {
  direction: "before" | "after" | "around";
  anchorMsgId: MsgId;
  limit?: number;
  /** Only the replies of this thread. */
  threadRootMsgId?: MsgId;
  /** False leaves what is on screen where it is. */
  activate?: boolean;
};

export type LoadHistory = (timelineId: string, query: HistoryQuery) => Promise<void>;

const directions = {
  before: HistoryDirection.BEFORE,
  after: HistoryDirection.AFTER,
  around: HistoryDirection.AROUND,
};

/** Fetches a page of messages and merges it into the timeline's window. */
export const historyLoader =
  ({ world, rpc, run }: TimelineContext): LoadHistory =>
  (timelineId, { direction, limit = HISTORY_PAGE_LIMIT, activate = true, ...query }) =>
    run("loadHistory", async (call) => {
      const { windows, timelines } = world.tables;
      const anchorMsgId = toMsgId(query.anchorMsgId);
      const threadRootMsgId = toOptionalMsgId(query.threadRootMsgId);
      // Noted before the request, since only a timeline that was known and then went away makes
      // the page void. One that was unknown from the start still gets its window.
      const wasKnown = timelines.has(timelineId);
      const page = await rpc.getHistory(
        {
          timelineId: uuidFromString(timelineId),
          anchorMsgId,
          direction: directions[direction],
          limit,
          threadRootMsgId,
        },
        call,
      );
      // The user left the chat meanwhile.
      if (wasKnown && !timelines.has(timelineId)) return;
      world.introduce(page.bundle);
      // Only a page around a message of the whole timeline moves the window to its anchor. Loading
      // older messages leaves activate true yet passes no anchor, and a thread's replies never do.
      const isJump = direction === "around" && threadRootMsgId === undefined && activate;
      // The window is read after the answer came, and nothing waits between here and setKey, so
      // changes made during the request are kept.
      const window = withRecords(windows.get(timelineId) ?? emptyWindow(), page);
      const tail = timelineTail(world, timelineId);
      const merged = mergeIntoWindow(window, page.messages, tail, isJump ? anchorMsgId : undefined);
      windows.setKey(timelineId, merged);
      hearOwnReactions(world, timelineId, page);
    });

/** What the user changed a moment ago may not have been known when the page was made. */
function hearOwnReactions(
  { ownReactions, selfId }: World,
  timelineId: string,
  { messages, reactions }: GetHistoryResponse,
): void {
  for (const { msgId } of messages) {
    const isOwn = (reaction: Reaction) =>
      reaction.msgId === msgId && uuidToString(reaction.userId) === selfId.get();
    // A message without a reaction of the user is reported too, as undefined: that the page has
    // none is also an answer.
    ownReactions.hearAnswer(messageKey(timelineId, msgId), reactions.find(isOwn));
  }
}

/** The window with what the page says of its messages beside their text. */
function withRecords(window: TimelineWindow, page: GetHistoryResponse): TimelineWindow {
  const reactions = page.reactions.flatMap((reaction) => {
    const userId = uuidToString(reaction.userId);
    // Without a user id there is no key, so the row is left out. Otherwise user U on message 7
    // gets the key "7:U".
    return userId === null ? [] : [[`${reaction.msgId}:${userId}`, reaction] as const];
  });
  // Of two entries with one key a Map keeps the later, so the page's row replaces the known one.
  // Rows that the page doesn't name stay.
  return {
    ...window,
    reactions: merged(window.reactions, reactions),
    polls: merged(
      window.polls,
      page.polls.map((poll) => [`${poll.msgId}`, poll]),
    ),
    myPollVotes: merged(
      window.myPollVotes,
      page.myPollVotes.map((vote) => [`${vote.msgId}:${vote.optionId}`, vote]),
    ),
    todos: merged(
      window.todos,
      page.todos.map((todo) => [`${todo.msgId}`, todo]),
    ),
    threadMetas: merged(
      window.threadMetas,
      page.threadMetas.map((meta) => [`${meta.rootMsgId}`, meta]),
    ),
  };
}

/** The same map when nothing comes to it. */
const merged = <Row>(
  known: ReadonlyMap<string, Row>,
  fresh: readonly (readonly [string, Row])[],
): ReadonlyMap<string, Row> => (fresh.length > 0 ? new Map([...known, ...fresh]) : known);
