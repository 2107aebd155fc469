import type { SyncEvent } from "@proto/ulmera/v1/events/events_pb";
import { idText } from "./ids";

/**
 * What an event shows that somebody may take back: a message by its number, a linked page or a
 * notification by its id. Null for all other events.
 */
export function subjectOf({ kind }: SyncEvent): string | null {
  const event = kind.value?.kind;
  switch (event?.case) {
    case "messageSent":
    case "messageEdited":
      return String(event.value.message?.msgId);
    case "pollUpdated":
      return String(event.value.poll?.msgId);
    case "pollVoteCast":
      return String(event.value.vote?.msgId);
    case "pollVoteRetracted":
      return String(event.value.msgId);
    case "todoUpdated":
      return String(event.value.todo?.msgId);
    case "reactionsUpdated":
      return String(event.value.reaction?.msgId);
    case "webPageUpdated":
      return idText(event.value.webPage?.id);
    case "notificationUpserted":
      return idText(event.value.notification?.id);
    default:
      return null;
  }
}
