import { type Chat, ChatKind, type ChatUserSettings } from "@proto/ulmera/v1/domain/chat_pb";
import { type User, UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { translate } from "@/i18n/i18n";
import { timeNow } from "@/lib/store/minute-clock";
import { isUuid, uuidToString } from "@/schema/ids";
import { displayName } from "./names";
import { type Maybe, type RecordsById, recordOf } from "./records";

/** What a chat is to the reader: decides icons and wording. */
export type PeerKind = "saved" | "private" | "bot" | "group" | "channel" | "forum" | "topic";

/** Both ids that requests about a chat need. */
export type ChatRef = { chatId: string; timelineId: string };

/** The id of the other person in a direct chat; null for every other chat. */
export function dmPeerId(chat: Maybe<Chat>, selfId: string | null): string | null {
  if (chat?.kind !== ChatKind.DIRECT) return null;
  return uuidToString(isUuid(chat.dmUserAId, selfId) ? chat.dmUserBId : chat.dmUserAId);
}

function dmPeer(chat: Chat, users: RecordsById<User>, selfId: string | null): User | undefined {
  return recordOf(users, dmPeerId(chat, selfId));
}

/** For whoever has the other person of a direct chat at hand. */
export function chatTitleWith(chat: Maybe<Chat>, peer: Maybe<User>): string {
  if (chat?.kind === ChatKind.SAVED) return translate("ulmera.left.helpers.savedMessages");
  if (chat?.kind === ChatKind.DIRECT) return displayName(peer);
  return chat?.title || translate("ulmera.left.helpers.unknown");
}

export const chatTitle = (
  chat: Maybe<Chat>,
  users: RecordsById<User>,
  selfId: string | null,
): string => chatTitleWith(chat, chat && dmPeer(chat, users, selfId));

/** For whoever has the other person of a direct chat at hand. */
export function peerKindWith(chat: Maybe<Chat>, peer: Maybe<User>): PeerKind {
  switch (chat?.kind) {
    case ChatKind.SAVED:
      return "saved";
    case ChatKind.DIRECT:
      return peer?.kind === UserKind.BOT ? "bot" : "private";
    case ChatKind.GROUP:
      return "group";
    case ChatKind.CHANNEL:
      return "channel";
    case ChatKind.FORUM:
      return "forum";
    case ChatKind.TOPIC:
      return "topic";
    default:
      return "private";
  }
}

export const peerKindOf = (
  chat: Maybe<Chat>,
  users: RecordsById<User>,
  selfId: string | null,
): PeerKind => peerKindWith(chat, chat && dmPeer(chat, users, selfId));

const kindLabels = {
  saved: "ulmera.left.helpers.savedMessages",
  private: "ulmera.left.helpers.privateChat",
  bot: "ulmera.left.helpers.bot",
  group: "ulmera.left.helpers.group",
  channel: "ulmera.left.helpers.channel",
  forum: "ulmera.left.helpers.forum",
  topic: "ulmera.left.helpers.topic",
} as const;

/** The line under a chat's name: its handle, or that of its only other member, else its kind. */
export function chatSubtitle(
  chat: Maybe<Chat>,
  users: RecordsById<User>,
  selfId: string | null,
): string {
  if (!chat) return "";
  const peer = dmPeer(chat, users, selfId);
  const { handle } = (chat.kind === ChatKind.DIRECT ? peer : chat) ?? {};
  if (handle && chat.kind !== ChatKind.SAVED) return `@${handle}`;
  return translate(kindLabels[peerKindWith(chat, peer)]);
}

export function chatRefOf(chat: Maybe<Chat>): ChatRef | null {
  const chatId = uuidToString(chat?.id);
  const timelineId = uuidToString(chat?.timelineId);
  return chatId === null || timelineId === null ? null : { chatId, timelineId };
}

export function isMuted(settings: Maybe<ChatUserSettings>, now?: number): boolean {
  const untilMs = settings?.mutedUntilMs;
  // Only an end makes the time count.
  return untilMs ? untilMs > (now ?? timeNow()) : false;
}
