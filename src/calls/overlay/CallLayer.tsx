import { motion } from "motion/react";
import { type ReactNode, useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import { type CallSession, callStateStore, setCallMinimized } from "@/derived/calls/call-session";
import { outgoingRing } from "@/derived/calls/outgoing-ring";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import type { Readable } from "@/lib/store/value-store";
import { selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import { userPeek } from "@/shell/navigation/peeks";
import { chatTitle } from "@/text/chat-names";
import { IsInCallContext, useEscape } from "@/ui/history/escape";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { returnFocus } from "@/ui/overlays/focus-trail";
import { isDialogOpen } from "@/ui/overlays/is-dialog-open";
import { OutgoingCallScreen } from "../session/entry";
import { SmallCall } from "../small/entry";
import { CallView } from "../view/entry";
import { ConnectingOverlay } from "./ConnectingOverlay";
import { leaveFromOverlay } from "./out-of-room";

/** The name of the chat, or of whom the user talks to; a call reached by a link has none. */
function useCallTitle({ chatId }: CallSession): string {
  const translate = useTranslate();
  const { chats, users, selfId } = ulmera().stores;
  const title = useDerived(() => {
    const chat = chats.get(chatId ?? "");
    return chat ? chatTitle(chat, users, selfId.get()) : null;
  }, [chatId]);
  return title ?? translate("ulmera.calls.overlay.genericTitle");
}

/** A ref: whoever works by keyboard goes on in the call, and afterwards where they were. */
function takeFocus(layer: HTMLElement | null) {
  layer?.focus({ preventScroll: true });
  return () => {
    // The app below lets nobody in before it has heard that the call is away.
    if (layer) setTimeout(returnFocus, 0, layer);
  };
}

const minimize = () => setCallMinimized(true);

/** Lies over the whole app. Who leaves it by Back has it small: only its own button ends a call. */
function FullLayer({ children }: { children: ReactNode }) {
  // Below a dialog it isn't the next step back: closing the dialog would make it small again.
  const [isOnTop] = useState(() => !isDialogOpen());
  useHistoryLayer(isOnTop, minimize);
  // The key goes back inside the call. With nothing left there it mustn't reach the chat below.
  useEscape("call", true, () => {});
  // Whoever opens a chat from a notification, or somebody from the call's chat, wants to see them.
  useEffect(() => {
    const stops = [selectedChatIdAtom, userPeek].map((opened: Readable<unknown>) =>
      opened.listen(() => {
        if (opened.get() !== null) minimize();
      }),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return (
    <motion.div
      ref={takeFocus}
      tabIndex={-1}
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      transition={{ duration: 0.3 }}
      className="pointer-events-auto absolute inset-0 top-(--titlebar-h) overflow-hidden bg-[radial-gradient(80%_60%_at_50%_0%,hsl(var(--noise-a)/0.16),transparent)] bg-background outline-hidden"
    >
      <IsInCallContext value={true}>{children}</IsInCallContext>
    </motion.div>
  );
}

/** A call as the user wants to see it: in full, or small beside what else they do. */
export function CallLayer({ session }: { session: CallSession }) {
  const { instanceId, isConnecting, isMinimized } = useValue(callStateStore);
  const title = useCallTitle(session);
  const ring = useValue(outgoingRing);
  const leave = () => leaveFromOverlay(instanceId);
  if (isMinimized) return <SmallCall title={title} onLeave={leave} />;
  const isRinging = ring?.callId === session.callId;
  return (
    <FullLayer>
      <ConnectingOverlay roomName={title} isConnecting={isConnecting} isRinging={isRinging} />
      {isRinging ? (
        <OutgoingCallScreen outgoing={ring} onCancel={leave} />
      ) : (
        <CallView title={title} onMinimize={minimize} onLeave={leave} />
      )}
    </FullLayer>
  );
}
