import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { ulmera } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import { callTimelineOf, openRouteTarget } from "@/shell/links/route-target";
import { requestJump } from "@/shell/navigation/jump-request";
import { closeSearch } from "@/shell/navigation/navigation-state";
import { isCompactWindow } from "@/ui/overlays/window-size-class";

/** The chat whose messages, or those of its call, stand in the timeline. */
export function chatOfTimeline(timelineId: string | null): Chat | undefined {
  const isHere = (chat: Chat) =>
    uuidToString(chat.timelineId) === timelineId || callTimelineOf(chat) === timelineId;
  return timelineId === null ? undefined : [...ulmera().stores.chats.values()].find(isHere);
}

/** Opens a message where it stands: a reply in its thread, too. */
export async function openMessageHit({ msgId, timelineId }: Message): Promise<void> {
  const id = uuidToString(timelineId);
  const chatId = uuidToString(chatOfTimeline(id)?.id);
  // On a phone the results lie above the chat.
  if (isCompactWindow()) closeSearch();
  if (chatId === null || id === null) requestJump(msgId, id ?? undefined);
  else await openRouteTarget({ kind: "message", chatId, msgId, timelineId: id });
}
