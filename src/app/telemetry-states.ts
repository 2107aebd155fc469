/*
 * Registers readers and change listeners with telemetry, so that an error report can show the
 * state of the page and how it got there. Each store passes through a describing function first,
 * which decides what leaves it; the session and the flow's rejections come from the identity
 * client's own events. Every registration yields a function that ends it, and these are gathered
 * so that one call ends them all.
 */
import { transfers } from "@/client/files/transfers";
import { activeCallSessionStore, type CallSession } from "@/derived/calls/call-session";
import { profilePeekUserId } from "@/derived/people/profile-peek";
import type { AuthFlowState } from "@/identity/flows/auth-flow";
import { authFlowState, iamClient } from "@/identity/identity";
import { distributionMode, releaseCycle } from "@/identity/public-config";
import { derived } from "@/lib/store/derived";
import type { Readable } from "@/lib/store/value-store";
import { cameraEnabledStore, micEnabledStore, screenShareEnabledStore } from "@/media/local-media";
import { micGainStore } from "@/media/microphone-settings";
import { type NavigationState, navigationState } from "@/shell/navigation/navigation-state";
import { rightPanel } from "@/shell/navigation/right-panel";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { textScaleStore } from "@/ui/theme/text-scale";

/** What error reports tell of the page. Never what the user typed, nor anything that signs them in. */

/** Lets reports show a value as it is and as it was; returns the function that ends it. */
function reportState<T>(name: string, source: Readable<T>, describe: (value: T) => unknown) {
  // Keeps the described value, not the raw one, so what the description leaves out isn't held here
  // either.
  let last = describe(source.get());
  const stops = [
    appTelemetry.state(name, () => describe(source.get())),
    source.listen(() => {
      // The old value moves on only after the report, so each transition begins where the last one
      // ended: a microphone switched on and off gives false to true, then true to false.
      const current = describe(source.get());
      appTelemetry.transition(name, last, current);
      last = current;
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/**
 * The query is replaced by its length, so "hello" is told as 5. All other fields pass through as
 * they are: a new field of the navigation state that holds typed text must be taken out here as
 * well.
 */
function describeNavigation({ searchQuery, content, ...rest }: NavigationState) {
  return { ...rest, view: content, searchLength: searchQuery.length };
}

/** The rest of a call's record lets its holder into the media room. */
const describeCall = (session: CallSession | null) => ({
  session: session && { callId: session.callId, chatId: session.chatId },
});

/**
 * Picks the fields by name, so whatever else a transfer holds stays out until it is listed here.
 * The result is a plain object under the same keys.
 */
const describeTransfers = () =>
  Object.fromEntries(
    [...transfers.entries()].map(([key, { kind, state, received, total, startedAtMs }]) => [
      key,
      { kind, state, received, total, startedAtMs },
    ]),
  );

/**
 * Also a list by name: a new field of the flow isn't reported by itself. Of an error only the code
 * is told, and a flow without a challenge gives null for it.
 */
function describeFlow(flow: AuthFlowState | null) {
  if (!flow) return null;
  const { kind, status, step, challenge } = flow;
  return {
    kind,
    status,
    step,
    nextActions: flow.next_actions,
    expiresAt: flow.expires_at,
    errorCode: flow.error?.code,
    challenge: challenge
      ? {
          channel: challenge.channel,
          attemptsLeft: challenge.attempts_left,
          expiresAt: challenge.expires_at,
          resendAt: challenge.resend_at,
        }
      : null,
  };
}

/** The session, with the reason of its last change. */
function reportSession(): () => void {
  // Stands for the time before the first event, so a report made that early still has a state and
  // the first transition has a beginning.
  let last: object = { event: "initializing", authenticated: false };
  const stops = [
    appTelemetry.state("auth", () => last),
    iamClient.auth.onAuthStateChange((event, session) => {
      // Tells that there is a session and when it ends, but not the session itself, which is what
      // signs the user in.
      const current = {
        event,
        authenticated: session !== null,
        expiresAt: session?.expires_at,
      };
      appTelemetry.transition("auth.session", last, current);
      last = current;
    }).unsubscribe,
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/**
 * Begins to report the page's states and returns the function that ends it. Without active
 * telemetry that function does nothing, so callers needn't tell the cases apart.
 */
export function registerTelemetryStates(): () => void {
  // Telemetry has started before the app, or it won't.
  if (!appTelemetry.active()) return () => {};
  const stops = [
    reportState("ui.navigation", navigationState, describeNavigation),
    reportState("ui.panel", rightPanel, (panel) => panel),
    reportState("ui.profile", profilePeekUserId, (id) => ({ id })),
    reportState("calls.session", activeCallSessionStore, describeCall),
    reportState("calls.microphone", micEnabledStore, (enabled) => ({ enabled })),
    reportState("calls.camera", cameraEnabledStore, (enabled) => ({ enabled })),
    reportState("calls.screen", screenShareEnabledStore, (enabled) => ({ enabled })),
    reportState("calls.gain", micGainStore, (gain) => ({ gain })),
    reportState("ui.textScale", textScaleStore, (scale) => ({ scale })),
    reportState("client.mode", distributionMode, (mode) => ({ mode })),
    reportState("client.cycle", releaseCycle, (cycle) => ({ cycle })),
    reportState("media.transfers", derived(describeTransfers), (states) => states),
    reportState("auth.flow", authFlowState, describeFlow),
    iamClient.flow.onChange((_, error) => {
      // Changes without an error are left to the "auth.flow" state above. An error that has no
      // status is reported with 0.
      if (!error) return;
      appTelemetry.event("auth.flow.rejected", { code: error.code, status: error.status ?? 0 });
    }),
    reportSession(),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
