/*
 * Stores each poll beside its message and each vote as a row of its own per person and option. A
 * vote is compared with the rows that the person already has, the difference is written and
 * announced, and the counts are taken anew from the rows. Whatever changes the stored poll ends in
 * putPoll, which also tells the timeline. Closing sets a flag that later votes are checked
 * against.
 */
import { create } from "@bufbuild/protobuf";
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { type Poll, PollSchema, PollVoteSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { SendMessageRequest_NewPoll, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireWriter, rightsOf } from "../chats/access";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { invalid, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { hasWords, longest, requireShort } from "./content";
import { requireMessage } from "./find";
import { requireUnblocked } from "./may-send";

export function requireValidPoll({ question, options }: SendMessageRequest_NewPoll): void {
  requireShort(question, longest.title);
  for (const option of options) requireShort(option, longest.item);
  // An empty list passes this check, as every is true for it; the lower bound on the length is
  // what refuses it.
  const isWhole = hasWords(question) && options.every(hasWords);
  if (!isWhole || options.length < 2 || options.length > 10) {
    throw invalid("a poll has a question and 2 to 10 options");
  }
}

/** Opens the poll of a message that was just sent. */
export function startPoll(
  tx: Transaction,
  timelineId: string,
  msgId: bigint,
  { question, options, multipleChoice, publicVoters }: SendMessageRequest_NewPoll,
): void {
  // Option ids count from 1 in the order given: "Mon", "Tue", "Wed" become 1, 2, 3. Votes refer to
  // these ids, not to positions in the array.
  const poll = create(PollSchema, {
    msgId,
    question,
    options: options.map((text, index) => ({ optionId: index + 1, text })),
    multipleChoice,
    publicVoters,
  });
  putPoll(tx, timelineId, poll);
}

/**
 * Saves and announces in one step, so that clients see what is stored. The event has no audience
 * limit: counts reach all who follow, also those of an anonymous poll.
 */
function putPoll(tx: Transaction, timelineId: string, poll: Poll): void {
  tx.tables.polls.put(poll, timelineId);
  tx.toTimeline(timelineId, { case: "pollUpdated", value: { poll } });
}

/**
 * A message without a poll is refused just like one that isn't found. The author comes from the
 * message, as the poll doesn't name one.
 */
function requirePoll(tx: Transaction, timelineId: string, msgId: bigint) {
  const { senderUserId } = requireMessage(tx, timelineId, msgId);
  const poll = tx.tables.polls.get(timelineId, msgId);
  if (!poll) throw refuse("timeline", "messageNotFound");
  return { poll, authorId: idText(senderUserId) };
}

/**
 * Needs the vote rows to be written first. People and votes are counted apart: if one person picks
 * 1 and 2 and another picks 2, the options get 1 and 2 votes, but the total is 2 and not 3.
 * Answers a copy and stores nothing.
 */
function recounted(tx: Transaction, timelineId: string, poll: Poll): Poll {
  const votes = "timeline = ? AND message = ?";
  const people = tx.database.one<{ n: number }>(
    `SELECT COUNT(DISTINCT user) AS n FROM poll_votes WHERE ${votes}`,
    timelineId,
    poll.msgId,
  );
  const options = poll.options.map((option) => ({
    ...option,
    votersCount: tx.tables.pollVotes.count(
      `${votes} AND option = ?`,
      timelineId,
      poll.msgId,
      option.optionId,
    ),
  }));
  return { ...poll, options, votersTotal: people?.n ?? 0 };
}

export const pollMethods: Handlers<typeof TimelineService> = {
  votePoll({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    requireUnblocked(tx, requireWriter(tx, timelineId, me), me);
    const { poll } = requirePoll(tx, timelineId, request.msgId);
    const { msgId } = poll;
    // Repeated ids collapse here, so [2, 2] is one choice and passes in a poll that allows one. An
    // empty choice passes all checks and retracts what was there.
    const choice = new Set(request.optionIds);
    if (poll.isClosed) throw invalid("the poll is closed");
    if (choice.size > 1 && !poll.multipleChoice) throw invalid("only one option can be chosen");
    if (![...choice].every((id) => poll.options.some(({ optionId }) => optionId === id))) {
      throw invalid("the poll has no such option");
    }
    const before = tx.tables.pollVotes
      .where("timeline = ? AND message = ? AND user = ?", timelineId, msgId, me)
      .map(({ optionId }) => optionId);
    // With 1 and 2 stored and 2 and 3 chosen, 1 is retracted and 3 is cast. Option 2 is in neither
    // list, so its row stays and no event mentions it.
    const retracted = before.filter((id) => !choice.has(id));
    const cast = [...choice].filter((id) => !before.includes(id));
    // A repeated request ends here, with the stored poll as its answer and no new events.
    if (retracted.length + cast.length === 0) return { poll };

    const userId = idOf(me);
    // In an anonymous poll the events that name a voter go to that voter alone, whose devices can
    // still show the choice.
    const audience = poll.publicVoters ? {} : { onlyFor: me };
    // Old votes go first: whoever follows a poll with one choice never sees a person on two
    // options.
    for (const optionId of retracted) {
      tx.tables.pollVotes.delete(timelineId, msgId, optionId, me);
      const value = { userId, msgId, optionId };
      tx.toTimeline(timelineId, { case: "pollVoteRetracted", value }, audience);
    }
    for (const optionId of cast) {
      const vote = create(PollVoteSchema, { userId, msgId, optionId });
      tx.tables.pollVotes.put(vote, timelineId);
      tx.toTimeline(timelineId, { case: "pollVoteCast", value: { vote } }, audience);
    }
    // Has to follow both loops, because it counts the rows that they delete and write.
    const counted = recounted(tx, timelineId, poll);
    putPoll(tx, timelineId, counted);
    return { poll: counted };
  },

  closePoll({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    const chat = requireWriter(tx, timelineId, me);
    const { poll, authorId } = requirePoll(tx, timelineId, request.msgId);
    const mayManage = rightsOf(tx, chat, me).has(ChatPermission.MANAGE_MESSAGES);
    // The author needs no special right; others need the one to manage messages.
    if (authorId !== me && !mayManage) throw refuse("timeline", "notAuthor");
    // Closing twice succeeds without a second event, but only for those who may close it.
    if (poll.isClosed) return { poll };
    const closed = { ...poll, isClosed: true };
    putPoll(tx, timelineId, closed);
    return { poll: closed };
  },

  listPollVoters({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    requireWriter(tx, timelineId, me);
    const { msgId, publicVoters } = requirePoll(tx, timelineId, request.msgId).poll;
    if (!publicVoters) throw invalid("the votes are anonymous");
    const page = pageOf(request.page, 100, [""]);
    // Each page continues behind the last user id of the one before, so votes that come or go in
    // between don't shift it. The one row beyond the limit shows whether more follow.
    const found = tx.tables.pollVotes.where(
      "timeline = ? AND message = ? AND option = ? AND user > ? ORDER BY user LIMIT ?",
      timelineId,
      msgId,
      request.optionId,
      ...page.after,
      page.limit + 1,
    );
    const cut = cutPage(found, page, ({ userId }) => [idText(userId)]);
    return { votes: cut.rows, page: cut.page };
  },
};
