/*
 * Counts who chose which emoji under which message, and gives back the earlier objects where the
 * outcome is equal. A first pass sorts the choosers by message and emoji; a second turns each
 * group into a summary and compares it with the one in `before`. The caller has to hand in its
 * last result each time, or rows that hold these lists would look changed after a reaction to some
 * other message.
 */
import type { Reaction } from "@proto/ulmera/v1/domain/timeline_pb";
import { isSameList, isSameRecord } from "@/lib/same";
import { uuidToString } from "@/schema/ids";
import type { ReactionSummary } from "./message-row";

/** By the text of a message's id; messages without reactions are absent. */
export type ReactionsByMessage = ReadonlyMap<string, readonly ReactionSummary[]>;

const maxRecentUsers = 3;

type Chooser = { readonly userId: string; readonly atMs: bigint };

/**
 * Everybody's reactions grouped by message and emoji, each emoji where it was first met. What a
 * message had in `before` and still has keeps its identity.
 */
export function summarizeReactions(
  reactions: ReadonlyMap<string, Reaction>,
  selfId: string | null,
  before: ReactionsByMessage,
): ReactionsByMessage {
  const choosers = new Map<string, Map<string, Chooser[]>>();
  for (const { msgId, userId, emojis, updatedAtMs } of reactions.values()) {
    const chooser = { userId: uuidToString(userId), atMs: updatedAtMs };
    if (chooser.userId === null) continue;
    const key = String(msgId);
    const byEmoji = choosers.get(key) ?? new Map<string, Chooser[]>();
    choosers.set(key, byEmoji);
    // Somebody with two emojis goes into two lists and counts once in each.
    for (const emoji of emojis) {
      const list = byEmoji.get(emoji);
      if (list) list.push(chooser as Chooser);
      else byEmoji.set(emoji, [chooser as Chooser]);
    }
  }
  const summaries = new Map<string, readonly ReactionSummary[]>();
  for (const [key, byEmoji] of choosers) {
    const known = before.get(key);
    // Old and new are compared by position, so an emoji that moves up from second to first place
    // gets a new object even if its count is the same.
    const fresh = [...byEmoji].map(([emoji, list], index) => {
      const summary = summaryOf(emoji, list, selfId);
      const old = known?.[index];
      return old && isSameSummary(old, summary) ? old : summary;
    });
    // A message whose reactions hold no emojis gets no entry at all.
    if (fresh.length > 0) summaries.set(key, known && isSameList(known, fresh) ? known : fresh);
  }
  return summaries;
}

/**
 * `toSorted` leaves the choosers in the order in which they were met. Times of 10, 40, 20 and 30
 * give a count of 4 and the users of 40, 30 and 20.
 */
const summaryOf = (emoji: string, list: Chooser[], selfId: string | null): ReactionSummary => ({
  emoji,
  count: list.length,
  isMine: list.some(({ userId }) => userId === selfId),
  recentUserIds: list
    .toSorted((a, b) => Number(b.atMs - a.atMs))
    .slice(0, maxRecentUsers)
    .map(({ userId }) => userId),
});

/**
 * The user ids come as a new array each time, so they are compared as a list, apart from the plain
 * values.
 */
function isSameSummary(
  { recentUserIds: oldUsers, ...old }: ReactionSummary,
  { recentUserIds: users, ...now }: ReactionSummary,
): boolean {
  return isSameRecord(old, now) && isSameList(oldUsers, users);
}
