/*
 * Turns the action of a service message into a translated sentence for the chat.
 * serviceMessageText picks a translation key by the action's case and fills in names, which nameOf
 * looks up through the userName callback of the context. For a direct call it hands over to
 * dmCallOutcome, which words the outcome from the reader's side. groupCallSummary joins two
 * messages instead: the name comes from the start and the duration from the end. Nothing is kept
 * between calls.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import {
  CallOutcome,
  JoinMethod,
  type Message,
  type MessageAction_DmCallEnded,
} from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { formatDuration } from "./clocks";
import type { Maybe } from "./records";

/** What the sentence of a service message needs to know about its surroundings. */
export type ServiceTextContext = {
  userName: (userId: string) => string;
  /**
   * With null no direct call counts as outgoing, so a cancelled one reads as missed.
   */
  selfId: string | null;
  /** A few words of another message, for the sentence about its pinning. */
  messageSnippet?: (msgId: bigint) => string | null;
};

/**
 * The label leaves out the duration, which is text already formatted, or null unless a completed
 * call lasted longer than zero seconds.
 */
export type DmCallOutcome = { label: string; isMissed: boolean; duration: string | null };

/** The name of a user, "Someone" when the message names nobody. */
function nameOf(userId: Uuid | undefined, { userName }: Pick<ServiceTextContext, "userName">) {
  const id = uuidToString(userId);
  return id === null ? translate("ulmera.middle.service.someone") : userName(id);
}

/** How a direct call ended, as the reader saw it: a call that its caller gave up was missed. */
export function dmCallOutcome(
  { reason, durationSeconds }: MessageAction_DmCallEnded,
  isOutgoing: boolean,
): DmCallOutcome {
  const isCancelled = reason === CallOutcome.CANCELLED;
  const isMissed = reason === CallOutcome.MISSED || (isCancelled && !isOutgoing);
  const hasDuration = reason === CallOutcome.COMPLETED && durationSeconds > 0;
  // The order of the checks matters: an incoming call with CANCELLED sets both isMissed and
  // isCancelled and has to end as "missed", while the same reason on an outgoing call gives
  // "cancelled". COMPLETED and any reason not tested here fall through to the direction.
  const outcome = () => {
    if (isMissed) return "missed";
    if (reason === CallOutcome.DECLINED) return "declined";
    if (isCancelled) return "cancelled";
    return isOutgoing ? "outgoing" : "incoming";
  };
  // The key is put together at run time, so each of the five outcomes needs an entry of its own.
  return {
    label: translate(`ulmera.middle.call.${outcome()}`),
    isMissed,
    duration: hasDuration ? formatDuration(durationSeconds) : null,
  };
}

const joinedKeys = {
  [JoinMethod.UNSPECIFIED]: "joined",
  [JoinMethod.SELF_JOIN]: "joined",
  [JoinMethod.LINK]: "joinedByLink",
  [JoinMethod.REQUEST_APPROVED]: "joinedByRequest",
  [JoinMethod.INVITE_ACCEPTED]: "joinedByInvitation",
} as const;

/** The full sentence of a service message; null when the message reports nothing. */
export function serviceMessageText(
  message: Message,
  context: ServiceTextContext,
  chatKind: Maybe<ChatKind>,
): string | null {
  const action = message.action?.kind;
  // No action at all and an action whose case is unset both end here; a case that is set but has
  // no branch below gets the general sentence of the default instead.
  if (!action?.case) return null;
  const actor = nameOf(message.senderUserId, context);
  switch (action.case) {
    case "chatCreated": {
      const key = chatKind === ChatKind.CHANNEL ? "channelCreate" : "chatCreate";
      return translate(`ulmera.middle.service.${key}`, { actor, title: action.value.title });
    }
    case "topicCreated":
      return translate("ulmera.middle.service.topicCreate", { actor, title: action.value.title });
    case "titleChanged":
      return translate("ulmera.middle.service.editTitle", { actor, title: action.value.newTitle });
    case "avatarChanged": {
      const key = uuidToString(action.value.newAvatarFileId) ? "editPhoto" : "deletePhoto";
      return translate(`ulmera.middle.service.${key}`, { actor });
    }
    case "memberJoined": {
      // A number outside the table still gives the plain sentence about joining.
      const key = joinedKeys[action.value.via] ?? "joined";
      return translate(`ulmera.middle.service.${key}`, { actor });
    }
    case "memberLeft":
      return translate("ulmera.middle.service.leftGroup", { actor });
    case "memberKicked":
    case "memberBanned": {
      // The sender of the message need not be who did it.
      const key = action.case === "memberKicked" ? "deleteUser" : "bannedUser";
      return translate(`ulmera.middle.service.${key}`, {
        actor: nameOf(action.value.byUserId, context),
        target: nameOf(action.value.userId, context),
      });
    }
    case "messagePinned": {
      const snippet = context.messageSnippet?.(action.value.msgId);
      // A missing callback, a null and an empty snippet all lead to the sentence without a
      // quotation.
      return snippet
        ? translate("ulmera.middle.service.pinMessageQuoted", { actor, snippet })
        : translate("ulmera.middle.service.pinMessage", { actor });
    }
    case "ownershipTransferred": {
      const target = nameOf(action.value.toUserId, context);
      return translate("ulmera.middle.service.ownershipTransferred", { actor, target });
    }
    case "callStarted":
      return translate("ulmera.middle.service.groupCallStarted", { actor });
    case "callEnded": {
      const { durationSeconds } = action.value;
      return durationSeconds > 0
        ? translate("ulmera.middle.service.groupCallEnded", {
            duration: formatDuration(durationSeconds),
          })
        : translate("ulmera.middle.service.groupCallEndedNoDur");
    }
    case "eventCreated":
      return translate("ulmera.events.serviceCreated", { actor, title: action.value.title });
    case "dmCallEnded": {
      const senderId = uuidToString(message.senderUserId);
      // Without the null check an unnamed sender would equal an unknown selfId, and the call would
      // pass for outgoing.
      const isOutgoing = senderId !== null && senderId === context.selfId;
      const { label, duration } = dmCallOutcome(action.value, isOutgoing);
      return duration === null ? label : `${label} · ${duration}`;
    }
    default:
      return translate("ulmera.middle.service.serviceMessage");
  }
}

/** One line for a whole group call, from the messages about its end and its start. */
export function groupCallSummary(
  ended: Message,
  started: Message,
  context: Pick<ServiceTextContext, "userName">,
): string {
  const actor = nameOf(started.senderUserId, context);
  const action = ended.action?.kind;
  // An ended message with another action counts as zero seconds, so swapping the two arguments
  // would silently lose the duration.
  const seconds = action?.case === "callEnded" ? action.value.durationSeconds : 0;
  return seconds > 0
    ? translate("ulmera.middle.service.groupCallSummary", {
        actor,
        duration: formatDuration(seconds),
      })
    : translate("ulmera.middle.service.groupCallSummaryNoDur", { actor });
}
