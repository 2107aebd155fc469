/*
 * Shows the call that rings as an alert dialog with two answers. `askingCall` opens and closes it,
 * and each answer first dismisses the ring, then goes on to `declineCall` or `acceptCall`. The
 * focus moves into the panel at once, or only after a pause when somebody is typing, so that a key
 * meant for a text doesn't press a button.
 */
import { Phone, PhoneOff } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import type { IncomingCall } from "@/derived/calls/incoming-call";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { isTypingStore } from "@/shell/reload-hold";
import { OverlayPanel, OverlayRoot } from "@/ui/overlays/OverlayPanel";
import { OverlayLevelContext, overlayLevels } from "@/ui/overlays/overlay-level";
import { toastError } from "@/ui/overlays/toast-error";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { dismissIncomingCall } from "./incoming-ring";
import { declineCall } from "./leaving";
import { RingAvatar, RingButton, RingName } from "./ring-parts";
import { askingCall } from "./ringtone";
import { acceptCall } from "./starting";

const wordPauseMs = 1000;

/** Whoever is in the middle of a word writes it to its end, and must not answer with it. */
function focusPanel(event: Event): void {
  // Keeps the dialog from moving the focus by itself on opening, which would cut off the typing.
  event.preventDefault();
  const panel = event.currentTarget as HTMLElement;
  if (!isTypingStore.get()) {
    panel.focus();
    return;
  }
  const focus = () => {
    removeEventListener("input", wait, true);
    // The call may have stopped ringing during the pause, or the user may have gone into the panel
    // already. In both cases the focus stays where it is.
    const isOpen = panel.dataset.state === "open";
    if (isOpen && !panel.contains(document.activeElement)) panel.focus();
  };
  let pause = setTimeout(focus, wordPauseMs);
  // Every input starts the pause anew: with inputs 400 and 1100 ms after opening, the panel gets
  // the focus at 2100 ms.
  const wait = () => {
    clearTimeout(pause);
    pause = setTimeout(focus, wordPauseMs);
  };
  addEventListener("input", wait, true);
}

/** Asks whether the user takes the call that rings, above whatever they do. */
export function IncomingCallDialog() {
  const call = useValue(askingCall);
  const shown = useStillShown(call);
  // `open` follows `call` while the content follows `shown`, so the question can still be drawn
  // once `call` is null.
  return (
    <OverlayLevelContext value={overlayLevels.ring}>
      <OverlayRoot open={call !== null}>{shown && <Question call={shown} />}</OverlayRoot>
    </OverlayLevelContext>
  );
}

function Question({ call }: { call: IncomingCall }) {
  const { callId, fromUserId } = call;
  const translate = useTranslate();
  const decline = () => {
    // Neither answer waits for the service before the ring is dismissed.
    dismissIncomingCall();
    void declineCall(callId);
  };
  const accept = () => {
    dismissIncomingCall();
    // The ring has been dismissed by now, so a failure is told in a toast.
    acceptCall(call).catch((error) => toastError("ulmera.calls.joinFailed", error));
  };
  return (
    <OverlayPanel
      form="dialog"
      role="alertdialog"
      onOpenAutoFocus={focusPanel}
      className="max-w-82 overflow-hidden rounded-[28px] p-0 sm:max-w-92"
    >
      <div className="noise-surface flex flex-col items-center rounded-[inherit] px-8 pt-10 pb-7 text-center before:opacity-80">
        <RingAvatar userId={fromUserId} />
        <Primitive.Title className="mt-5 max-w-full">
          <RingName userId={fromUserId} />
        </Primitive.Title>
        <Primitive.Description className="mt-1 text-base">
          {translate("ulmera.calls.incoming.title")}
        </Primitive.Description>
        <div className="mt-9 flex w-54 justify-between">
          <RingButton meaning="decline" icon={<PhoneOff />} onClick={decline}>
            {translate("ulmera.calls.incoming.decline")}
          </RingButton>
          <RingButton meaning="accept" icon={<Phone />} onClick={accept}>
            {translate("ulmera.calls.incoming.accept")}
          </RingButton>
        </div>
      </div>
    </OverlayPanel>
  );
}
