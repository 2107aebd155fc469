import { create } from "@bufbuild/protobuf";
import {
  type Draft,
  DraftSchema,
  type ScheduledMessage,
  ScheduledMessageSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { joinedTexts } from "@/schema/joined-texts";
import { answerAsDemoBot } from "../bots/demo-bot";
import { chatOfTimeline, isMember } from "../chats/access";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { notFound, Refusal } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { requireFiles } from "../records/file-refs";
import { hasWords, isShort, longest } from "./content";
import { release, remember, rememberScheduled, scheduledBefore } from "./repeats";
import { requireSendable, sendMessage } from "./send";

export const scheduledMethods: Handlers<typeof TimelineService> = {
  scheduleMessage({ tx, me }, request) {
    const { randomId, sendAtMs } = request;
    const before = scheduledBefore(tx, me, randomId);
    // Sent meanwhile, it is no longer there.
    if (before) return { scheduled: tx.tables.scheduled.get(before.scheduled) };

    const timelineId = idText(request.timelineId);
    const { text, groupedId, replyToMsgId, replyQuote, threadRootMsgId } = request;
    const content = { text, groupedId, replyToMsgId, replyQuote, threadRootMsgId };
    const fileIds = requireFiles(tx, request.files);
    requireSendable(tx, timelineId, me, { ...content, fileIds });
    const id = tx.newId();
    const scheduled = create(ScheduledMessageSchema, {
      ...content,
      fileIds,
      id: idOf(id),
      timelineId: request.timelineId,
      sendAtMs,
    });
    tx.tables.scheduled.put(scheduled, me);
    rememberScheduled(tx, me, randomId, timelineId, id);
    tx.toUser(me, { case: "scheduledUpserted", value: { scheduled } });
    return { scheduled };
  },

  cancelScheduled({ tx, me }, { scheduledId }) {
    const id = idText(scheduledId);
    if (!tx.tables.scheduled.first("id = ? AND user = ?", id, me)) throw notFound("message");
    takeOut(tx, me, id);
    return {};
  },
};

/** Takes a scheduled message out of the list and answers its random id. */
function takeOut(tx: Transaction, userId: string, scheduledId: string): Uuid | undefined {
  tx.tables.scheduled.delete(scheduledId);
  tx.toUser(userId, { case: "scheduledRemoved", value: { scheduledId: idOf(scheduledId) } });
  return release(tx, scheduledId);
}

/** The id of a message that is still there. */
function ifThere(tx: Transaction, timelineId: string, msgId: bigint | undefined) {
  const message = msgId && tx.tables.messages.get(timelineId, Number(msgId));
  return message && !message.isDeleted ? message.msgId : undefined;
}

function sendScheduled(tx: Transaction, userId: string, scheduled: ScheduledMessage): void {
  const timelineId = idText(scheduled.timelineId);
  const randomId = takeOut(tx, userId, idText(scheduled.id));
  const sender = { userId, origin: "" };
  // What it answers may be gone by now. The words still count.
  const replyToMsgId = ifThere(tx, timelineId, scheduled.replyToMsgId);
  const content = { ...scheduled, replyToMsgId };
  const message = sendMessage(tx, timelineId, sender, content, { randomId });
  remember(tx, userId, randomId, timelineId, [message]);
  answerAsDemoBot(tx, message);
}

/**
 * The writer may no longer send it there. Words become their draft, behind what stands in it already.
 * What no draft can hold stays among the scheduled messages, and goes out only by the writer's hand.
 */
function giveBack(tx: Transaction, userId: string, scheduled: ScheduledMessage): void {
  const { tables } = tx;
  const [id, timelineId] = [idText(scheduled.id), idText(scheduled.timelineId)];
  if (!tables.timelines.has(timelineId)) {
    takeOut(tx, userId, id);
    return;
  }
  const left = {
    ...scheduled,
    replyToMsgId: ifThere(tx, timelineId, scheduled.replyToMsgId),
    threadRootMsgId: ifThere(tx, timelineId, scheduled.threadRootMsgId),
  };
  const draft = draftWith(tx, userId, left);
  if (draft) {
    // First the draft: whoever writes there right now finds the words in it as the message goes.
    tables.drafts.put(draft, userId);
    tx.toUser(userId, { case: "draftUpdated", value: { draft } });
    takeOut(tx, userId, id);
    return;
  }
  tables.scheduled.put(left, userId);
  tx.database.run("UPDATE scheduled SET sendAt = NULL WHERE id = ?", id);
  tx.toUser(userId, { case: "scheduledUpserted", value: { scheduled: left } });
}

/** A person's draft with the message behind it; null when it can't hold all of that. */
function draftWith(tx: Transaction, userId: string, message: ScheduledMessage): Draft | null {
  const { timelineId, text, fileIds, threadRootMsgId, replyToMsgId } = message;
  const chat = chatOfTimeline(tx, idText(timelineId));
  // Drafts go with a membership. What is scheduled waits for a return.
  if (!text || fileIds.length > 0 || threadRootMsgId || !isMember(tx, chat, userId)) return null;
  const before = tx.tables.drafts.get(userId, idText(timelineId));
  const joined = joinedTexts(before?.text, text);
  if (!isShort(joined, longest.message)) return null;
  const answers = hasWords(before?.text) ? before?.replyToMsgId : replyToMsgId;
  return create(DraftSchema, { timelineId, text: joined, replyToMsgId: answers });
}

/** Sends messages when their time has come. */
export function scheduledMessages(engine: Engine): DueJob {
  const { database, tables } = engine;
  return {
    next: () =>
      database.one<{ due: number | null }>("SELECT MIN(sendAt) AS due FROM scheduled")?.due ?? null,
    *run(now) {
      const due = database.all<{ id: string; user: string }>(
        "SELECT id, user FROM scheduled WHERE sendAt <= ? ORDER BY sendAt, id",
        now,
      );
      for (const { id, user } of due) {
        const scheduled = tables.scheduled.get(id);
        if (!scheduled) continue;
        try {
          engine.transact((tx) => sendScheduled(tx, user, scheduled));
        } catch (error) {
          // Anything but a refusal is a fault of ours and tried again.
          if (error instanceof Refusal) engine.transact((tx) => giveBack(tx, user, scheduled));
          else console.error(error);
        }
        yield;
      }
    },
  };
}
