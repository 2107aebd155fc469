import { create } from "@bufbuild/protobuf";
import { type ScheduledMessage, ScheduledMessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { answerAsDemoBot } from "../bots/demo-bot";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { notFound, Refusal } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { requireFiles } from "../records/file-refs";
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

function sendScheduled(tx: Transaction, userId: string, scheduled: ScheduledMessage): void {
  const timelineId = idText(scheduled.timelineId);
  const randomId = takeOut(tx, userId, idText(scheduled.id));
  const answered = tx.tables.messages.get(timelineId, Number(scheduled.replyToMsgId ?? 0n));
  // What it answers may be gone by now. The words still count.
  const replyToMsgId = answered?.isDeleted ? undefined : answered?.msgId;
  const sender = { userId, origin: "" };
  const content = { ...scheduled, replyToMsgId };
  const message = sendMessage(tx, timelineId, sender, content, { randomId });
  remember(tx, userId, randomId, timelineId, [message]);
  answerAsDemoBot(tx, message);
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
          // The writer may no longer do so there. Anything else is a fault of ours and tried again.
          if (error instanceof Refusal) engine.transact((tx) => takeOut(tx, user, id));
          else console.error(error);
        }
        yield;
      }
    },
  };
}
