/*
 * Shows the person being called, with a status line and a button to give up. It keeps no state:
 * the peer comes from `outgoing`, and the press goes to `onCancel`.
 */
import { PhoneOff } from "lucide-react";
import type { OutgoingRing } from "@/derived/calls/outgoing-ring";
import { useTranslate } from "@/i18n/i18n";
import { RingAvatar, RingButton, RingName } from "./ring-parts";

/**
 * `onCancel` has to end the call and take this screen away, as the button does nothing else. The
 * screen fills its nearest positioned ancestor, so whoever shows it provides one.
 */
type Props = { outgoing: OutgoingRing; onCancel: () => void };

/** Whom the user calls, until they answer. What comes of it is decided elsewhere. */
export function OutgoingCallScreen({ outgoing: { peerUserId }, onCancel }: Props) {
  const translate = useTranslate();
  return (
    <div className="absolute inset-0 flex flex-col items-center justify-center px-6 text-center">
      <RingAvatar
        userId={peerUserId}
        className="shadow-[0_0_0_10px_hsl(var(--foreground)/0.05),0_0_0_22px_hsl(var(--foreground)/0.025)]"
      />
      <h2 className="mt-9 max-w-full">
        <RingName userId={peerUserId} />
      </h2>
      <p role="status" className="mt-1 animate-pulse text-base text-muted-foreground">
        {translate("ulmera.calls.outgoing.calling")}
      </p>
      <div className="mt-10">
        <RingButton meaning="decline" icon={<PhoneOff />} onClick={onCancel}>
          {translate("ulmera.calls.outgoing.cancel")}
        </RingButton>
      </div>
    </div>
  );
}
