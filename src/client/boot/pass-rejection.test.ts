/*
 * Checks how refused passes are handled, first with the bare handler and then with whole tabs.
 * `refusals` gives the handler a clock that moves only by hand or by sleeping, so long pauses cost
 * no real time. `openTab` uses the page's own handler instead, with real timers and a real
 * broadcast channel between the tabs.
 */
import { expect, test, vi } from "vitest";
import type { IamClient } from "@/identity/iam-client";
import type { AuthStateListener } from "@/identity/session/session-keeper";
import type { SessionRecord } from "@/identity/session/session-record";
import { createAuthAdapter } from "./auth-adapter";
import {
  appPassRejectionHandler,
  createPassRejectionHandler,
  PASS_REJECT_QUIET_MS,
} from "./pass-rejection";

function refusals() {
  let now = 0;
  let userId: string | null = "anna";
  const pauses: number[] = [];
  const on = { rejected: vi.fn(), ended: vi.fn(), error: vi.fn() };
  const refreshSession = vi.fn(async () => {});
  const refuse = createPassRejectionHandler({
    refreshSession,
    getSelfId: () => userId,
    onRejected: on.rejected,
    onSessionEnded: on.ended,
    onError: on.error,
    now: () => now,
    async sleep(ms) {
      // Noted in seconds, to keep the expected list short.
      pauses.push(ms / 1000);
      // Sleeping moves the clock, so the handler sees the pause as time that has passed.
      now += ms;
    },
  });
  return {
    ...{ on, pauses, refreshSession, refuse },
    pass: (ms: number) => {
      now += ms;
    },
    signOut: () => {
      userId = null;
    },
  };
}

test("a pass refused again and again is renewed after growing pauses", async () => {
  const { pauses, refreshSession, refuse, pass } = refusals();
  // The second call finds the handler busy and returns at once. The first has no earlier run
  // behind it, so it doesn't pause either.
  await Promise.all([refuse("rejected"), refuse("rejected")]);
  expect(refreshSession).toHaveBeenCalledOnce();
  // The pauses double from 5 seconds; the seventh would be 320 and is cut to 300, where they stay.
  for (let time = 0; time < 8; time++) await refuse("rejected");
  expect(pauses).toEqual([5, 10, 20, 40, 80, 160, 300, 300]);
  // The quiet time must be exceeded, not just reached, hence the extra millisecond.
  pass(PASS_REJECT_QUIET_MS + 1);
  await refuse("rejected");
  expect(pauses).toHaveLength(8);
});

test("only a session that was taken from the user is told to him", async () => {
  const taken = refusals();
  // The user disappears during the refresh, which the handler takes as the end of the session.
  taken.refreshSession.mockImplementation(async () => taken.signOut());
  await taken.refuse("revoked");
  expect(taken.on.ended.mock.calls).toEqual([["revoked"]]);

  const left = refusals();
  // Nobody is signed in when the refusal comes, so neither a refresh nor a notice may follow.
  left.signOut();
  await left.refuse("revoked");
  expect([left.refreshSession, left.on.ended].map(({ mock }) => mock.calls)).toEqual([[], []]);

  const offline = refusals();
  offline.refreshSession.mockRejectedValueOnce(new Error("no line"));
  await offline.refuse("rejected");
  // The failed refresh must have freed the handler, or this second refusal would be dropped.
  await offline.refuse("rejected");
  expect(offline.on.error).toHaveBeenCalledOnce();
  expect(offline.on.rejected).toHaveBeenCalledTimes(2);
});

/** A tab of a signed-in user. */
function openTab() {
  const listeners: AuthStateListener[] = [];
  const end = () => {
    for (const listener of listeners) listener("SIGNED_OUT", null);
  };
  const auth = {
    isSigningOut: false,
    onAuthStateChange(listener: AuthStateListener) {
      listeners.push(listener);
      listener("INITIAL_SESSION", { user: { id: "anna" } } as SessionRecord);
    },
    /** The service has ended the session. */
    refreshSession: async () => end(),
  };
  const iam = { auth } as unknown as IamClient;
  const notify = vi.fn();
  return {
    auth,
    end,
    notify,
    refuse: appPassRejectionHandler(iam, createAuthAdapter(iam), notify),
  };
}

test("a user who signs out in one tab isn't told in another that his session was ended", async () => {
  const [here, there] = [openTab(), openTab()];
  // Not awaited yet: this tab has lost its session and now waits a second for word from another
  // tab.
  const refused = there.refuse("revoked");
  // Has to be set before `end`, since a tab tells the others only if it is signing out when its
  // state changes.
  here.auth.isSigningOut = true;
  here.end();
  await refused;
  expect(there.notify).not.toHaveBeenCalled();

  // A tab opened now has heard of no sign-out, so the same refusal does lead to a notice.
  const next = openTab();
  await next.refuse("revoked");
  expect(next.notify.mock.calls).toEqual([[{ kind: "sessionEnded", reason: "revoked" }]]);
});
