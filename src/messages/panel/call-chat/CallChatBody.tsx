/*
 * Goes from the chat to its call and from the call to its timeline, which it hands to the call
 * chat slot.
 */
import { ulmera } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { closeRightPanel } from "@/shell/navigation/right-panel";
import { callChatSlot } from "@/shell/slots/right-panel";
import { Slot } from "@/shell/slots/slot";

/** What people write in the running call of a chat. */
export function CallChatBody({ chatId }: { chatId: string }) {
  const { chats, calls } = ulmera().stores;
  const chat = useRow(chats, chatId);
  const call = useRow(calls, uuidToString(chat?.callId));
  const timelineId = uuidToString(call?.timelineId);
  // Without the chat or a timeline there is nothing to show.
  if (!chat || timelineId === null) return null;
  // The key starts the slot afresh when another call brings another timeline.
  return (
    <Slot
      key={timelineId}
      of={callChatSlot}
      timelineId={timelineId}
      chat={chat}
      onClose={closeRightPanel}
    />
  );
}
