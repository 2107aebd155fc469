import { expect, test, vi } from "vitest";
import { createPassRejectionHandler, PASS_REJECT_QUIET_MS } from "./pass-rejection";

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
      pauses.push(ms / 1000);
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
  await Promise.all([refuse("rejected"), refuse("rejected")]);
  expect(refreshSession).toHaveBeenCalledOnce();
  for (let time = 0; time < 8; time++) await refuse("rejected");
  expect(pauses).toEqual([5, 10, 20, 40, 80, 160, 300, 300]);
  pass(PASS_REJECT_QUIET_MS + 1);
  await refuse("rejected");
  expect(pauses).toHaveLength(8);
});

test("only a session that was taken from the user is told to him", async () => {
  const taken = refusals();
  taken.refreshSession.mockImplementation(async () => taken.signOut());
  await taken.refuse("revoked");
  expect(taken.on.ended.mock.calls).toEqual([["revoked"]]);

  const left = refusals();
  left.signOut();
  await left.refuse("revoked");
  expect([left.refreshSession, left.on.ended].map(({ mock }) => mock.calls)).toEqual([[], []]);

  const offline = refusals();
  offline.refreshSession.mockRejectedValueOnce(new Error("no line"));
  await offline.refuse("rejected");
  await offline.refuse("rejected");
  expect(offline.on.error).toHaveBeenCalledOnce();
  expect(offline.on.rejected).toHaveBeenCalledTimes(2);
});
