/*
 * Turns the action of a service message into a short label, such as the one in the chat list. The
 * kind of action picks the tail of a translation key, with the chat's kind, the way of joining or
 * the call's outcome refining the choice, and the key is then translated. Two actions also fill in
 * a value: an event's title and a new owner's name.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { CallOutcome, JoinMethod, type MessageAction } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { translate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { uuidToString } from "@/schema/ids";
import { displayName } from "./names";
import { type Maybe, type RecordsById, recordOf } from "./records";

type ActionLabel = KeyTail<"ulmera.left.helpers.actions.">;

function createdLabel(chatKind: Maybe<ChatKind>): ActionLabel {
  if (chatKind === ChatKind.CHANNEL) return "channelCreate";
  // A chat of unknown kind is labelled as a group.
  return chatKind === ChatKind.FORUM ? "forumCreate" : "chatCreate";
}

function joinedLabel(via: JoinMethod): ActionLabel {
  if (via === JoinMethod.LINK) return "joinedByLink";
  if (via === JoinMethod.REQUEST_APPROVED) return "joinedByRequest";
  // Other ways of joining, `SELF_JOIN` among them, share the general label.
  return via === JoinMethod.INVITE_ACCEPTED ? "joinedByInvitation" : "addUser";
}

function callLabel(reason: CallOutcome): ActionLabel {
  switch (reason) {
    case CallOutcome.MISSED:
      return "callMissed";
    case CallOutcome.DECLINED:
      return "callDeclined";
    case CallOutcome.BUSY:
      return "callBusy";
    case CallOutcome.CANCELLED:
      return "callCancelled";
    // Completed calls end here, and so does an outcome without a case above.
    default:
      return "callCompleted";
  }
}

function actionLabel(
  kind: MessageAction["kind"] | undefined,
  chatKind: Maybe<ChatKind>,
): ActionLabel {
  switch (kind?.case) {
    case "chatCreated":
      return createdLabel(chatKind);
    case "topicCreated":
      return "topicCreate";
    case "titleChanged":
      return "editTitle";
    case "avatarChanged":
      // A change without a new file's id means that the picture was removed.
      return uuidToString(kind.value.newAvatarFileId) ? "editPhoto" : "deletePhoto";
    case "memberJoined":
      return joinedLabel(kind.value.via);
    case "memberLeft":
    case "memberKicked":
    case "memberBanned":
      return "deleteUser";
    case "messagePinned":
      return "pinMessage";
    case "ownershipTransferred":
    case "callStarted":
    case "callEnded":
    case "eventCreated":
      // These cases are spelled exactly like their translation keys, so renaming either side
      // breaks the match.
      return kind.case;
    case "dmCallEnded":
      return callLabel(kind.value.reason);
    // Also covers a missing action, whose `kind` is undefined.
    default:
      return "serviceMessage";
  }
}

/** What a service message reports, in a few words that name nobody but a new owner. */
export function serviceActionText(
  action: Maybe<MessageAction>,
  chatKind?: Maybe<ChatKind>,
  users?: RecordsById<User>,
): string {
  const kind = action?.kind;
  // `as const` keeps the type a union of exact keys instead of a plain string.
  const key = `ulmera.left.helpers.actions.${actionLabel(kind, chatKind)}` as const;
  if (kind?.case === "eventCreated") return translate(key, { title: kind.value.title });
  if (kind?.case !== "ownershipTransferred") return translate(key);
  // Stays undefined when the id, the table or the record is missing, and the label then says
  // "someone".
  const owner = recordOf(users, uuidToString(kind.value.toUserId));
  return translate(key, {
    name: owner ? displayName(owner) : translate("ulmera.middle.service.someone"),
  });
}
