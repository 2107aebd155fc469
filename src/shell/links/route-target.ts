import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { ulmera } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import { requestJump } from "../navigation/jump-request";
import { navigationState, showChatList } from "../navigation/navigation-state";
import { openCallChatPanel, openThreadPanel } from "../navigation/right-panel";
import { selectChat } from "../navigation/select-chat";
import { showEvent } from "../requests/chats";
import { openAddressDialog } from "../routes/address-dialogs";
import { showOwnChat } from "./show-chat";
import { waitForChat } from "./wait-for-row";

type MessageTarget = {
  kind: "message";
  chatId: string;
  msgId: bigint;
  /** Without one the chat's own timeline is meant. */
  timelineId?: string;
};

/** What a notification leads to. */
export type NotificationRouteTarget =
  | MessageTarget
  | { kind: "chat"; chatId: string }
  | { kind: "event"; chatId: string; eventId: string }
  | { kind: "news"; newsId: string }
  | { kind: "notifications" }
  | { kind: "app" };

const messagesAround = 40;

/** The timeline of what is written in the chat's call; null without a call. */
export function callTimelineOf({ callId }: Chat): string | null {
  const call = ulmera().stores.calls.get(uuidToString(callId) ?? "");
  return uuidToString(call?.timelineId);
}

/** Selects a chat, and leaves the topics of a forum that it isn't one of. */
function selectRoutedChat(chatId: string, { parentChatId }: Chat): void {
  selectChat(chatId);
  const { content, forumId } = navigationState.get();
  if (content === "forumTopics" && uuidToString(parentChatId) !== forumId) showChatList();
}

function findMessage(timelineId: string, msgId: bigint): Message | undefined {
  const slices = ulmera().stores.windows.get(timelineId)?.slices ?? [];
  return slices.flatMap(({ messages }) => messages).find((message) => message.msgId === msgId);
}

async function findOrLoadMessage(timelineId: string, msgId: bigint): Promise<Message | undefined> {
  const known = findMessage(timelineId, msgId);
  if (known) return known;
  const around = { direction: "around", anchorMsgId: msgId, limit: messagesAround } as const;
  // Without its history the jump still goes to the message itself.
  await ulmera()
    .timeline.loadHistory(timelineId, { ...around, activate: false })
    .catch(() => {});
  return findMessage(timelineId, msgId);
}

async function openMessage({ chatId, msgId, timelineId }: MessageTarget): Promise<void> {
  const chat = await waitForChat(chatId);
  if (!chat) return;
  selectRoutedChat(chatId, chat);
  const target = timelineId ?? uuidToString(chat.timelineId);
  if (target === null) return;
  if (callTimelineOf(chat) === target) {
    openCallChatPanel(chatId, target, msgId);
    return;
  }
  const rootMsgId = (await findOrLoadMessage(target, msgId))?.threadRootMsgId;
  // The user went on to another chat, and a thread beside it would take their words.
  if (navigationState.get().selectedChatId !== chatId) return;
  requestJump(rootMsgId ?? msgId, target);
  if (rootMsgId !== undefined) openThreadPanel(chatId, rootMsgId);
}

async function openChat(chatId: string): Promise<void> {
  const chat = await waitForChat(chatId);
  if (chat?.kind === ChatKind.FORUM) showOwnChat(chatId);
  else if (chat) selectRoutedChat(chatId, chat);
}

async function openEvent(chatId: string, eventId: string): Promise<void> {
  await openChat(chatId);
  showEvent({ chatId, eventId });
}

/** Goes where a notification leads. Resolves when it is open, or can't be opened. */
export async function openRouteTarget(target: NotificationRouteTarget): Promise<void> {
  switch (target.kind) {
    case "message":
      return openMessage(target);
    case "chat":
      return openChat(target.chatId);
    case "event":
      return openEvent(target.chatId, target.eventId);
    case "news":
      return openAddressDialog("news", target.newsId);
    case "notifications":
      return openAddressDialog("notifications");
    case "app":
  }
}
