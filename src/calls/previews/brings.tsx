/*
 * Fills two slots of the chat list: one with the people in a chat's call, one with the time that
 * the call has run. The preview mode decides between a strip of faces and the list of names, and
 * both draw from the same call.
 */
import { ulmera } from "@/client/current-client";
import { callPreviewMode } from "@/derived/calls/call-preview-mode";
import { useChatCall } from "@/derived/calls/chat-call";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useRow, useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { callElapsedSlot, chatRowCallSlot } from "@/shell/slots/chat-list";
import { cn } from "@/ui/cn";
import { CallElapsed } from "@/widgets/calls/CallElapsed";
import { CallRosterStrip } from "@/widgets/calls/CallRosterStrip";

/**
 * The import stands inside the function, so the list of names isn't loaded together with this
 * module.
 */
const CallRosterList = lazyPart(async () => (await import("./CallRosterList")).CallRosterList);

/** Who is in the call of a chat: their faces, or their names too. */
function RowCall({ row: { chat }, isSelected }: { row: ChatListRow; isSelected: boolean }) {
  const call = useChatCall(chat);
  const isExpanded = useValue(callPreviewMode) === "expanded";
  // Both hooks have to run before this return, since React needs the same hooks in the same order
  // at every render.
  if (!call) return null;
  if (isExpanded) return <CallRosterList call={call} isSelected={isSelected} />;
  const place = cn("w-auto justify-start pl-16.5", isSelected && "pt-1.5");
  return <CallRosterStrip roster={call.roster} width="wide" className={place} />;
}

function RowElapsed({ callId }: { callId: string }) {
  const roster = useRow(ulmera().stores.callParticipants, callId);
  return <CallElapsed roster={roster ?? []} />;
}

export const brings: Brings = {
  offers: [() => chatRowCallSlot.fill(RowCall), () => callElapsedSlot.fill(RowElapsed)],
};
