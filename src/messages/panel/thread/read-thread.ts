import type { ClientStores } from "@/client/current-client";
import { loadedMessage } from "@/client/world/timeline-window";
import { uuidToString } from "@/schema/ids";

/**
 * Whether the timeline may count as read up to a reply. Read marks never go back, and they cover the
 * main list too: whatever the user hasn't seen there must stay unread.
 */
export function mayMarkReply(
  stores: Pick<ClientStores, "windows" | "readStates" | "selfId">,
  timelineId: string,
  msgId: bigint,
): boolean {
  const window = stores.windows.get(timelineId);
  const lastReadMsgId = stores.readStates.get(timelineId)?.lastReadMsgId ?? 0n;
  for (let id = msgId - 1n; id > lastReadMsgId; id--) {
    const message = window && loadedMessage(window, id);
    // Nobody knows what it is.
    if (!message) return false;
    const isListed = message.threadRootMsgId === undefined && !message.isDeleted;
    if (isListed && uuidToString(message.senderUserId) !== stores.selfId.get()) return false;
  }
  return true;
}
