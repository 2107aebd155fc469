/*
 * Mounts the call overlay in the page once a call or a join first needs it, and hands the same
 * lazy part to the shell as work to load ahead.
 */
import { Suspense } from "react";
import { callStateStore } from "@/derived/calls/call-session";
import { loadForCall } from "@/derived/calls/is-in-call";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";

const CallOverlay = lazyPart(() =>
  loadForCall(async () => (await import("./CallOverlay")).CallOverlay),
);

function CallMount() {
  const { activeSession, isConnecting } = useValue(callStateStore);
  // A join counts before it has a session, because the overlay has a waiting screen to draw by
  // then.
  const wasCalled = useOpenedOnce(activeSession !== null || isConnecting);
  return <Suspense>{wasCalled && <CallOverlay />}</Suspense>;
}

export const brings: Brings = { mounts: [CallMount], work: [loadAhead(CallOverlay)] };
