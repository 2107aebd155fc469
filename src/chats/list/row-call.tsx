/*
 * Derives the parts of a chat row that depend on its call and returns them as an object, so that
 * the row decides where each one stands. The call is looked up first, then the actions that fit
 * it, and buttons, elapsed time and roster follow from these two. A part with nothing to show is
 * falsy and draws nothing. Roster and clock are drawn through slots, and both are left out while
 * nothing fills them.
 */
import { Phone } from "lucide-react";
import { useState } from "react";
import { type ChatCall, useChatCall } from "@/derived/calls/chat-call";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useValue } from "@/lib/store/hooks";
import { callElapsedSlot, chatRowCallSlot } from "@/shell/slots/chat-list";
import { Slot } from "@/shell/slots/slot";
import { cn } from "@/ui/cn";
import { ChatCallButton, RosterToggle, useCallActions } from "./call-buttons";

/** What a row shows of the call of its chat. */
export function useRowCall(row: ChatListRow, isSelected: boolean, isMinimized = false) {
  const call = useChatCall(row.chat);
  const actions = useCallActions(row, call);
  const [isRosterHidden, setIsRosterHidden] = useState(false);
  // Hiding the roster counts for one call: once the call is gone the choice is dropped, and the
  // next roster starts open. Setting state while rendering makes React render again at once, and
  // the check of the flag keeps that from looping.
  if (!call && isRosterHidden) setIsRosterHidden(false);
  const hasRoster = useValue(chatRowCallSlot.filling) !== null && call !== null && !call.isStage;
  const isRosterOpen = hasRoster && !isMinimized && !isRosterHidden;
  return {
    call,
    /** Gets the user into the call, or back to it. */
    enter: actions?.enter,
    isRosterOpen,
    buttons: actions?.press && (
      <>
        {call && !call.isStage && (
          <RosterToggle call={call} onClick={() => setIsRosterHidden(!isRosterHidden)} />
        )}
        <ChatCallButton chatTitle={row.title} call={call} onClick={actions.press} />
      </>
    ),
    elapsed: call && actions?.press && <Elapsed call={call} />,
    /** Stands below the row. */
    roster: isRosterOpen && (
      <div className="transition-[opacity,translate] duration-180 ease-strip starting:-translate-y-2 starting:opacity-0 motion-reduce:transition-opacity">
        <Slot of={chatRowCallSlot} row={row} isSelected={isSelected} />
      </div>
    ),
  };
}

/** How long the call has been running; a pulse tells a stage from a conversation. */
function Elapsed({ call: { callId, isStage } }: { call: ChatCall }) {
  // Without a filling the phone would stand there with no time beside it.
  if (!useValue(callElapsedSlot.filling)) return null;
  return (
    <span className="flex items-center gap-1 font-semibold text-success-text text-xs tabular-nums group-data-selected/row:text-primary-foreground/85">
      <Phone aria-hidden="true" className={cn("size-3 stroke-2", isStage && "animate-pulse")} />
      <Slot of={callElapsedSlot} callId={callId} />
    </span>
  );
}
