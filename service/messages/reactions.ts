/*
 * Replaces the reactions of one person on one message with the list in the request. There is one
 * row per person and message, and an empty list removes it. The new list is checked and compared
 * with the stored one; a real change is saved, announced to the timeline and, if it adds an emoji,
 * passed on as a notification.
 */
import { create } from "@bufbuild/protobuf";
import { ReactionSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireWriter } from "../chats/access";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid } from "../core/refusals";
import { isOneEmoji } from "./emoji";
import { requireMessage } from "./find";
import { requireUnblocked } from "./may-send";
import { notifyOfReaction } from "./message-notifications";

/** On one message by one person; nobody picks as many by hand. */
const MOST = 100;

export const reactionMethods: Handlers<typeof TimelineService> = {
  setReactions({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    const chat = requireWriter(tx, timelineId, me);
    const message = requireMessage(tx, timelineId, request.msgId);
    const { msgId } = message;
    // Duplicates drop out before the limit is checked; the rest keep the order of their first
    // appearance.
    const emojis = [...new Set(request.emojis)];
    if (emojis.length > MOST || !emojis.every(isOneEmoji)) {
      throw invalid(`reactions are up to ${MOST} single emojis`);
    }
    // Skipped for an empty list, so that somebody who is blocked can still take their reactions
    // back.
    if (emojis.length > 0) requireUnblocked(tx, chat, me);
    const before = tx.tables.reactions.get(timelineId, msgId, me);
    const reaction = create(ReactionSchema, {
      timelineId: message.timelineId,
      msgId,
      userId: idOf(me),
      emojis,
      updatedAtMs: BigInt(tx.now),
    });
    const old = before?.emojis ?? [];
    // Order counts: the same emojis in another order are a change. An empty list without a stored
    // row is none, and is answered with the empty reaction just built.
    if (old.join(" ") === emojis.join(" ")) return { reaction: before ?? reaction };
    if (emojis.length > 0) tx.tables.reactions.put(reaction);
    else tx.tables.reactions.delete(timelineId, msgId, me);
    // Sent for a removal too; the empty list in it tells clients that nothing is left.
    tx.toTimeline(timelineId, { case: "reactionsUpdated", value: { reaction } });
    // One call notifies at most once: going from A, B to A, C, D reports D. Removing or reordering
    // finds nothing new and stays quiet.
    const added = emojis.findLast((emoji) => !old.includes(emoji));
    if (added) notifyOfReaction(tx, chat, message, me, added);
    return { reaction };
  },
};
