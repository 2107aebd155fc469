import type { ScheduledMessage } from "@proto/ulmera/v1/domain/timeline_pb";
import type { UlmeraClient } from "@/client/current-client";
import { meaningOf } from "@/client/errors/failure-meaning";
import { windowMessages } from "@/client/world/timeline-window";
import { uuidToString } from "@/schema/ids";
import { DialPhase } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";

const retryAfterMs = 2000;

type Client = Pick<UlmeraClient, "timeline" | "stores">;

/** Does it until the service has answered; a lost connection is no answer. */
async function untilAnswered<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (meaningOf(UlmeraError.from(error)) === "refused") throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, retryAfterMs));
  }
}

/** Whether the service has sent it, since its time has come. */
async function wasSent(
  { timeline, stores }: Client,
  timelineId: string,
  { sendAtMs, text, fileIds }: ScheduledMessage,
): Promise<boolean> {
  if (Date.now() < Number(sendAtMs)) return false;
  const newest = { direction: "before", anchorMsgId: 0n, activate: false } as const;
  await untilAnswered(() => timeline.loadHistory(timelineId, newest));
  const window = stores.windows.get(timelineId);
  return (window ? windowMessages(window) : []).some(
    (message) =>
      message.createdAtMs >= sendAtMs &&
      uuidToString(message.senderUserId) === stores.selfId.get() &&
      message.text?.text === text?.text &&
      message.fileIds.length === fileIds.length,
  );
}

/**
 * Takes a message out of what the service sends later. A request whose answer was lost may have done
 * it: the message is nowhere then but here.
 */
async function takeBack(client: Client, timelineId: string, scheduled: ScheduledMessage) {
  const scheduledId = uuidToString(scheduled.id) ?? "";
  let tries = 0;
  try {
    await untilAnswered(() => {
      tries++;
      return client.timeline.cancelScheduled(scheduledId);
    });
  } catch (error) {
    const isGone = UlmeraError.from(error).scope === "notFound";
    const isOurs = isGone && tries > 1 && !(await wasSent(client, timelineId, scheduled));
    if (!isOurs) throw error;
  }
}

/** Sends a scheduled message at once. From here on the queue cares for it. */
export async function sendScheduledNow(
  client: Client,
  timelineId: string,
  scheduled: ScheduledMessage,
): Promise<void> {
  const { reconnect } = client.stores.connection.get();
  if (reconnect === DialPhase.Dialing || reconnect === DialPhase.Waiting) {
    throw new UlmeraError(StatusCode.Unavailable, "there is no line to send it now");
  }
  await takeBack(client, timelineId, scheduled);
  const { text, fileIds, replyToMsgId, replyQuote, groupedId, threadRootMsgId } = scheduled;
  await client.timeline.send({
    target: { timelineId },
    text,
    fileIds: fileIds.flatMap((fileId) => uuidToString(fileId) ?? []),
    replyToMsgId,
    replyQuote,
    groupedId: uuidToString(groupedId),
    threadRootMsgId,
  });
}
