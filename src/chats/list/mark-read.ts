import type { UlmeraClient } from "@/client/current-client";
import { forumTopicRows } from "@/derived/chats/chat-list";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { uuidToString } from "@/schema/ids";

/** The timelines whose unread messages the row counts: also of the call and, in a forum, of topics. */
function timelinesOf(row: ChatListRow, client: UlmeraClient): string[] {
  const call = client.stores.calls.get(uuidToString(row.chat.callId) ?? "");
  const topics = row.isForum ? forumTopicRows(client, row.chatId).get() : [];
  return [
    row.timelineId,
    uuidToString(call?.timelineId) ?? "",
    ...topics.flatMap((topic) => timelinesOf(topic, client)),
  ];
}

/** Marks everything read that the row's count stands for. */
export async function markChatRead(row: ChatListRow, client: UlmeraClient): Promise<void> {
  const { lastMessages, readStates, timelines } = client.stores;
  const marks = timelinesOf(row, client).map((timelineId) => {
    const last = timelines.get(timelineId)?.lastMsgId ?? lastMessages.get(timelineId)?.msgId;
    return last && readStates.get(timelineId)?.unreadCount
      ? client.timeline.markRead(timelineId, last)
      : undefined;
  });
  await Promise.all(marks);
}
