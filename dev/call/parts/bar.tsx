/*
 * Draws the control bar for the active call session and keeps the open state of the chat button
 * itself, since no chat is drawn beside it.
 */
import { useState } from "react";
import { CallControlBar } from "@/calls/controls/entry";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { useCallCapabilities } from "@/derived/calls/capabilities";
import { useValue } from "@/lib/store/hooks";

/** The control bar alone. What it does is seen in `show=people`, too. */
export default function Bar() {
  // Without a session both ids are undefined, and the hooks below still run in the same order.
  const { callId, chatId } = useValue(activeCallSessionStore) ?? {};
  const caps = useCallCapabilities(callId, chatId);
  const [isChatOpen, setChatOpen] = useState(false);
  return (
    <div className="fixed inset-x-0 bottom-7">
      <CallControlBar
        caps={caps}
        onMinimize={() => {}}
        onToggleChat={() => setChatOpen(!isChatOpen)}
        isChatOpen={isChatOpen}
      />
    </div>
  );
}
