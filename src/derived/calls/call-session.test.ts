// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { MediaPolicySchema, StreamTier } from "@proto/ulmera/v1/domain/call_pb";
import { CallDeclineReason, EphemeralEventSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ephemeralListeners } from "@/client/current-client";
import { uuidFromString } from "@/schema/ids";
import { makeCallSession } from "@/shell/testing/test-client";
import { takeCallResumeId } from "./call-resume";
import {
  activeCallSessionStore,
  CallMinimizedMode,
  callReconnectingStore,
  callStateStore,
  endCallSessionLocally,
  markCallLeftBySelf,
  screenTierStore,
  setCallConnecting,
  setCallMinimized,
  setCallMinimizedMode,
  setCallReconnecting,
  setCallSession,
  wasCallLeftBySelf,
} from "./call-session";
import {
  endOutgoingRing,
  OUTGOING_RING_MS,
  outgoingRing,
  startOutgoingRing,
} from "./outgoing-ring";

/**
 * Its screen tier differs from the unspecified one that an ended call falls back to, so the first
 * test can see the tier both arrive with a session and go again.
 */
const mediaPolicy = create(MediaPolicySchema, { defaultScreen: StreamTier.HIGH });
const session = makeCallSession({ mediaPolicy });

/** What the other tabs of this browser hear and say. */
const otherTab = new BroadcastChannel("ulmera:call-state-sync");
const claims: unknown[] = [];
// A channel doesn't hear its own posts, but this second object of the same name hears what the
// page posts through another one.
otherTab.onmessage = ({ data }) => claims.push(data);
afterEach(() => vi.useRealTimers());
// The stores belong to the module and outlast a test. Without an instance the call ends whichever
// session is still there.
beforeEach(() => {
  endCallSessionLocally();
  claims.length = 0;
});

// Minimised and floating must outlast both sessions, while connecting and reconnecting are
// switched on first so that their fall to false can be seen.
test("a session replaces the one before it, but not how the call is shown", async () => {
  setCallMinimized(true);
  setCallMinimizedMode(CallMinimizedMode.Floating);
  setCallConnecting(true);
  setCallReconnecting(true);
  setCallSession(makeCallSession());
  const { instanceId: first } = callStateStore.get();
  setCallSession(session);
  // The id is random for each session, so only its form is checked and the rest is compared as a
  // whole.
  const { instanceId, ...shown } = callStateStore.get();
  expect(instanceId).toMatch(/^[0-9a-z]{9}$/);
  expect(shown).toEqual({
    activeSession: session,
    isMinimized: true,
    minimizedMode: "floating",
    isConnecting: false,
  });
  expect([screenTierStore.get(), callReconnectingStore.get()]).toEqual([StreamTier.HIGH, false]);
  // Messages of a channel arrive later than the call that posts them, hence the wait. Two sessions
  // make two claims, and the second names the session that stands.
  await vi.waitFor(() => expect(claims).toHaveLength(2));
  expect(claims[1]).toMatchObject({ type: "claim", callId: session.callId });

  // The replaced session's id ends nothing; only the current one does. An id of null would end
  // whatever runs.
  endCallSessionLocally(first);
  expect(activeCallSessionStore.get()).toBe(session);
  endCallSessionLocally(instanceId);
  expect(callStateStore.get()).toEqual({
    activeSession: null,
    instanceId: null,
    isMinimized: false,
    minimizedMode: "docked",
    isConnecting: false,
  });
  expect([screenTierStore.get(), takeCallResumeId()]).toEqual([StreamTier.UNSPECIFIED, null]);
});

// Joining some other call keeps the mark. Only a session with the marked call's own id takes it
// away.
test("who comes back to a call that he left hears when he is removed from it", () => {
  markCallLeftBySelf(session.callId);
  setCallSession(makeCallSession());
  expect(wasCallLeftBySelf(session.callId)).toBe(true);
  setCallSession(session);
  expect(wasCallLeftBySelf(session.callId)).toBe(false);
});

test("ringing ends with its first reason, and with the call", () => {
  // The ring reckons its end with Date.now and waits for it with setTimeout, so both have to
  // follow the fake clock before the first ring.
  vi.useFakeTimers();
  const call = { chatId: "chat", callId: session.callId, peerUserId: "peer" };
  const decline = (callId: string, reason: CallDeclineReason) => {
    const value = { callId: uuidFromString(callId), reason };
    const event = create(EphemeralEventSchema, { kind: { case: "callDeclined", value } });
    // Hands the event straight to the subscribers, among them the one that the ring's module
    // registered when it was imported.
    for (const listener of ephemeralListeners) listener(event);
  };
  const ring = () => {
    // The session comes first, since a ring for a call that isn't the active one is cleared at the
    // next change of the call state.
    setCallSession(session);
    startOutgoingRing(call);
  };
  const reason = () => outgoingRing.get()?.endedReason;

  ring();
  // At 44,999 ms it still rings, and another call's decline doesn't touch it. One millisecond
  // later it times out, and "busy" comes too late.
  vi.advanceTimersByTime(OUTGOING_RING_MS - 1);
  decline(makeCallSession().callId, CallDeclineReason.DECLINED);
  expect(reason()).toBeNull();
  vi.advanceTimersByTime(1);
  endOutgoingRing("busy");
  expect(reason()).toBe("timeout");

  ring();
  decline(session.callId, CallDeclineReason.BUSY);
  expect(reason()).toBe("busy");
  ring();
  decline(session.callId, CallDeclineReason.NO_ANSWER);
  // Every reason but BUSY counts as declined. The new ring began with no reason, so the earlier
  // "busy" doesn't stand in its way.
  expect(reason()).toBe("declined");

  // Ending the call and moving to another both clear the ring at once, and the 45 seconds after
  // that bring no timeout to show.
  for (const end of [() => endCallSessionLocally(), () => setCallSession(makeCallSession())]) {
    ring();
    end();
    vi.advanceTimersByTime(OUTGOING_RING_MS);
    expect(outgoingRing.get()).toBeNull();
  }
});
