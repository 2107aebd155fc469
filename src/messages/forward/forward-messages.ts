/*
 * Sends a forward request to the service, builds the short preview of what was sent, and opens the
 * chat it went to. The functions share no state of their own: messages, users and files are read
 * from the current client's stores.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { loadedMessage } from "@/client/world/timeline-window";
import { uuidToString } from "@/schema/ids";
import { openForumTopics } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { pageLog } from "@/telemetry/page-log";
import { displayNameOr } from "@/text/names";
import { messagePreview } from "@/text/previews";
import { toastError } from "@/ui/overlays/toast-error";
import type { ForwardRequest } from "./forward-request";

/** Copies the messages into a chat; whether they are there. */
export async function forwardMessages(
  { timelineId, msgIds, afterForward }: ForwardRequest,
  target: Chat,
): Promise<boolean> {
  const targetId = uuidToString(target.timelineId);
  if (targetId === null) return false;
  try {
    // Only a failure of this call is caught. It is shown and logged, and the caller gets false
    // instead of an exception.
    await ulmera().timeline.forward(timelineId, msgIds, { timelineId: targetId });
  } catch (error) {
    toastError("ulmera.middle.forward.failed", error);
    pageLog("web", "error", "[forward] failed", { err: String(error) });
    return false;
  }
  // Runs only after the service accepted the messages, never after a failure.
  afterForward?.();
  return true;
}

export type ForwardPreview = {
  /** May be empty. */
  readonly author: string;
  readonly text: string;
  /** How many messages went along. */
  readonly more: number;
};

/** What the oldest of the messages says; null when it isn't loaded. */
export function forwardPreview({ timelineId, msgIds }: ForwardRequest): ForwardPreview | null {
  const { windows, users, files } = ulmera().stores;
  // Ids are bigints, so they are compared directly: the default sort compares text and would put
  // 10n before 9n. From [10n, 9n, 12n] the first is 9n and two others remain, so more is 2.
  const [first, ...others] = msgIds.toSorted((a, b) => (a < b ? -1 : 1));
  const window = windows.get(timelineId);
  const message = window && first !== undefined ? loadedMessage(window, first) : undefined;
  if (!message) return null;
  const sender = users.get(uuidToString(message.senderUserId) ?? "");
  return {
    author: displayNameOr(sender, ""),
    text: messagePreview(message, files),
    more: others.length,
  };
}

export function openForwardTarget({ id, kind, parentChatId }: Chat): void {
  const [chatId, forumId] = [uuidToString(id), uuidToString(parentChatId)];
  if (chatId === null) return;
  // For a topic, the topic list of its forum is opened before the topic itself is selected.
  if (kind === ChatKind.TOPIC && forumId !== null) openForumTopics(forumId);
  selectChat(chatId);
}
