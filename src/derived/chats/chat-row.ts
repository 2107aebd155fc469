/*
 * Builds the row of one chat from the client's tables, keeping nothing between calls. First it
 * settles which message is shown and whether a draft stands in front of it, since the sender's
 * name and the text both depend on that. A forum gets the finished rows of its topics through
 * `topicsOf`, and takes its message, preview and part of its counters from them. The chat list
 * runs this for each chat and compares the result with the row before.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { ClientStores } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { isUuid, uuidToString } from "@/schema/ids";
import { chatTitleWith, dmPeerId, isMuted, peerKindWith } from "@/text/chat-names";
import { displayName, firstWord } from "@/text/names";
import { lastMessagePreview, type PreviewOverride, previewSnippet } from "@/text/previews";
import { recordOf } from "@/text/records";
import { serviceMessageText } from "@/text/service-texts";
import { isPollOrTodo } from "../messages/content-kinds";
import { chatActivityMs } from "./chat-activity";
import type { ChatListRow } from "./chat-list-row";
import { readAtOnceId } from "./read-at-once";

const noTopics: readonly ChatListRow[] = [];
const noChats: readonly Chat[] = [];

/** The message that a row shows, and the timeline that it stands in. */
type Shown = { readonly message: Message | undefined; readonly timelineId: string };

/** A forum shows what its most active topic says, unless it said something itself since. */
function shownIn(timelineId: string, topic: ChatListRow | undefined, stores: ClientStores): Shown {
  const message = stores.lastMessages.get(timelineId);
  const ofTopic = topic && stores.lastMessages.get(topic.timelineId);
  // The topic wins only if its message is strictly later: 30 beats the forum's 20, but at 30 and
  // 30 the forum's own is shown. The timeline id goes along with the message, because polls and
  // pinned messages are looked up in the window of that timeline.
  return ofTopic && (!message || ofTopic.createdAtMs > message.createdAtMs)
    ? { message: ofTopic, timelineId: topic.timelineId }
    : { message, timelineId };
}

const youLabel = (): string => translate("ulmera.left.chatList.you");

/** Who wrote the message, in a word. Between two people it needn't be said. */
function senderLabel(
  { senderUserId }: Message,
  { kind }: Chat,
  { users }: ClientStores,
  selfId: string | null,
): string {
  // Asked before the kind of chat, so that the user's own messages are marked in direct chats as
  // well.
  if (isUuid(senderUserId, selfId)) return youLabel();
  if (kind === ChatKind.DIRECT || kind === ChatKind.SAVED) return "";
  return firstWord(displayName(recordOf(users, uuidToString(senderUserId))));
}

/** The sentence of a service message; null when it has none. */
function sentenceOf(
  { message, timelineId }: Shown,
  { kind }: Chat,
  { files, users, windows }: ClientStores,
  selfId: string | null,
) {
  // Null sends the caller on to the ordinary preview.
  if (!message?.action) return null;
  const userName = (userId: string) => {
    // A user who isn't loaded becomes "Someone", which fits into a sentence such as "Someone left
    // the group".
    const user = users.get(userId);
    return user ? displayName(user) : translate("ulmera.middle.service.someone");
  };
  const messageSnippet = (msgId: bigint) => {
    // Finds the pinned message only among those loaded for this timeline; otherwise the snippet is
    // made from undefined.
    const pinned = windows.get(timelineId)?.messages.find((other) => other.msgId === msgId);
    return previewSnippet(pinned, files);
  };
  return serviceMessageText(message, { userName, selfId, messageSnippet }, kind);
}

/** What a poll or a to-do list is called: only the loaded messages know. */
function overrideOf({ message, timelineId }: Shown, { windows }: ClientStores) {
  if (!message || !isPollOrTodo(message)) return undefined;
  // Without a loaded window both names are undefined and the preview stays general: "📊 Poll" turns
  // into "📊 Poll: Where to?" once the poll is there.
  const window = windows.get(timelineId);
  const id = String(message.msgId);
  return {
    pollQuestion: window?.polls.get(id)?.question?.text,
    todoTitle: window?.todos.get(id)?.title?.text,
  } satisfies PreviewOverride;
}

function messageTextOf(
  shown: Shown,
  draftText: string,
  chat: Chat,
  stores: ClientStores,
  selfId: string | null,
): string {
  // A draft goes before a service sentence too, so the sentence isn't even made then; the preview
  // below gets the draft.
  const sentence = draftText ? null : sentenceOf(shown, chat, stores, selfId);
  if (sentence !== null) return sentence;
  const { files, users } = stores;
  const override = overrideOf(shown, stores);
  const sources = { files, users, override, draftText, chatKind: chat.kind };
  return lastMessagePreview(shown.message, sources);
}

/** Messages that wait in the chat, those of its call and, in a forum, of its topics. */
function unreadIn(
  timelineId: string,
  chat: Chat,
  topics: readonly ChatListRow[],
  stores: ClientStores,
) {
  // Leads from the chat to its call, to the call's timeline and to its read state. Where a step is
  // missing, the call adds nothing.
  const callId = uuidToString(chat.callId);
  const callTimelineId =
    callId === null ? null : uuidToString(stores.calls.get(callId)?.timelineId);
  // The timeline named by `readAtOnceId` counts none of its own unread messages, while its call
  // and topics still count. For a topic this happens in its own row, so the forum's sum falls with
  // it.
  const own = readAtOnceId.get() === timelineId ? undefined : stores.readStates.get(timelineId);
  const ofCall = recordOf(stores.readStates, callTimelineId);
  let count = (own?.unreadCount ?? 0) + (ofCall?.unreadCount ?? 0);
  let mentions = (own?.unreadMentionsCount ?? 0) + (ofCall?.unreadMentionsCount ?? 0);
  // Topic rows already include their own calls. With 2 in the forum, 1 in its call and 2 in each
  // of three topics this gives 2 + 1 + 6 = 9.
  for (const topic of topics) {
    count += topic.unreadCount;
    mentions += topic.unreadMentions;
  }
  return { count, mentions };
}

/** The row of one chat; null when it has none. `topics`: the visible ones, the latest first. */
export function chatRowOf(
  chatId: string,
  stores: ClientStores,
  selfId: string | null,
  topicsOf: (forumId: string) => readonly ChatListRow[],
): ChatListRow | null {
  const chat = stores.chats.get(chatId);
  const timelineId = uuidToString(chat?.timelineId);
  if (!chat || timelineId === null) return null;
  const isForum = chat.kind === ChatKind.FORUM;
  // Only forums ask for topics. A topic's row doesn't, which keeps rows that are made from other
  // rows from going round in a circle.
  const topics = isForum ? topicsOf(chatId) : noTopics;
  const peerId = dmPeerId(chat, selfId);
  const peerUser = recordOf(stores.users, peerId);
  const shown = shownIn(timelineId, topics[0], stores);
  // Read from the chat's own timeline, even if the message shown is a topic's.
  const draftText = stores.drafts.get(timelineId)?.text?.text ?? "";
  const { message } = shown;
  // Service sentences name their people themselves, a draft is the user's own, and a topic's row
  // names nobody.
  const saysWho = message && !message.action && !draftText && chat.kind !== ChatKind.TOPIC;
  const settings = stores.chatSettings.get(chatId);
  const unread = unreadIn(timelineId, chat, topics, stores);
  // The activity time comes from the message shown, so a forum rises with its topics and a draft
  // moves nothing. A pin at 0 stays 0 and only a missing one becomes null, since the sorting tells
  // the two apart.
  return {
    chat,
    chatId,
    timelineId,
    title: chatTitleWith(chat, peerUser),
    peerKind: peerKindWith(chat, peerUser),
    peerUser,
    senderName: saysWho ? senderLabel(message, chat, stores, selfId) : "",
    messageText: messageTextOf(shown, draftText, chat, stores, selfId),
    lastAtMs: chatActivityMs(chatId, message),
    hasLastMessage: message !== undefined,
    isMuted: isMuted(settings),
    pinnedAtMs: settings?.pinnedAtMs === undefined ? null : Number(settings.pinnedAtMs),
    isArchived: settings?.isArchived ?? false,
    isContact: peerId !== null && stores.contacts.has(peerId),
    unreadCount: unread.count,
    unreadMentions: unread.mentions,
    isForum,
    forumTopicsPreview: isForum ? topics.slice(0, 2).map((topic) => topic.chat) : noChats,
    hasDraft: draftText !== "",
  };
}
