// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { JoinCallAsGuestResponseSchema } from "@proto/ulmera/v1/rpc/call_pb";
import { PreviewLinkResponseSchema } from "@proto/ulmera/v1/rpc/invite_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { disposeClient, startGuestClient } from "@/client/boot/boot-client";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { UlmeraError } from "@/wire/ulmera-error";
import { GuestCall } from "./guest-call";
import type { GuestRpc } from "./guest-rpc";
import {
  parseGuestCallSession,
  readGuestCallSession,
  readGuestName,
  readWaitingGuest,
} from "./guest-storage";

// Vitest lifts this above the imports, so GuestCall gets the mocked startGuestClient and
// disposeClient as well, and no real client is started.
vi.mock("@/client/boot/boot-client");

const guest = () => ({
  userId: uuidFromString(randomUuid()),
  callId: uuidFromString(randomUuid()),
});
/**
 * Ids and media token are new each time, but the session token is the same "pass", so an entry
 * ending in "as pass" shows a guest coming back.
 */
const answer = () =>
  create(JoinCallAsGuestResponseSchema, {
    me: guest(),
    callTimelineId: uuidFromString(randomUuid()),
    livekitToken: `media ${randomUuid()}`,
    livekitUrl: "ws://media",
    guestSessionToken: new TextEncoder().encode("pass"),
  });

/** What was asked of the service, each with the token that signed it. */
let asked: string[];
const join = vi.fn(async (_name: string) => answer());

/**
 * Each call of this stands for one load of the page: the token begins as null again, while
 * sessionStorage carries over from the load before.
 */
function follow(secret = "link"): GuestCall {
  let token: string | null = null;
  const rpc = {
    invite: {
      previewLink: async () => {
        asked.push(`preview as ${token}`);
        return create(PreviewLinkResponseSchema, { kind: { case: "call", value: {} } });
      },
    },
    call: {
      joinCallAsGuest: async ({ displayName = "" }) => {
        // Noted before `join` answers, so requests that are refused appear in `asked` too.
        asked.push(`${displayName} as ${token}`);
        return join(displayName);
      },
    },
  } as unknown as GuestRpc["rpc"];
  const setGuestToken = (next: string | null) => {
    token = next;
  };
  return new GuestCall(secret, { rpc, setGuestToken, close: () => {} });
}

const leave = vi.fn(async () => {});
const absorbParticipant = vi.fn();
beforeEach(() => {
  // Clears the recorded calls but keeps implementations, so a lasting one set by a test must be
  // put back there.
  vi.clearAllMocks();
  sessionStorage.clear();
  asked = [];
  const client = { calls: { joinAsGuest: async () => {}, absorbParticipant, leave } };
  vi.mocked(startGuestClient).mockReturnValue(client as never);
});

test("a reload brings the same guest back, and leaving ends that", async () => {
  const call = follow();
  // Two presses at once make one request: `asked` below has a single "Vera as null".
  await Promise.all([call.join("Vera"), call.join("Vera")]);
  expect(call.state.get().name).toBe("inCall");
  // Being out of the room keeps the stored session, unlike leave() further down, so the next load
  // can join with the pass.
  call.outOfRoom("left");
  expect([call.state.get().name, readGuestName()]).toEqual(["left", "Vera"]);

  const reloaded = follow();
  await reloaded.resume();
  expect(reloaded.state.get().name).toBe("inCall");
  expect(asked).toEqual(["preview as null", "Vera as null", "preview as null", "Vera as pass"]);
  reloaded.leave();
  // Two clients were started here and both have to be disposed of. The wait is needed because
  // leave() isn't awaited.
  await vi.waitFor(() => expect(disposeClient).toHaveBeenCalledTimes(2));
  expect(leave).toHaveBeenCalledTimes(1);

  const later = follow();
  await later.resume();
  expect(later.state.get().name).toBe("preview");
});

test("a guest who isn't let in again is a stranger, and hears of it only when they asked", async () => {
  const call = follow();
  await call.join("Vera");
  call.outOfRoom("left");
  // This refusal meets resume(), which nobody pressed a button for: the state has no hasFailed,
  // and the stored session is dropped. The next one meets a press and is shown.
  join.mockRejectedValueOnce(new Error("removed"));
  const reloaded = follow();
  await reloaded.resume();
  expect(reloaded.state.get()).toEqual({ name: "preview" });
  expect(readGuestCallSession("link")).toBeNull();
  join.mockRejectedValueOnce(new Error("guests are not allowed"));
  await reloaded.join("Vera");
  expect(reloaded.state.get()).toEqual({ name: "preview", hasFailed: true });
  expect(asked.slice(-2)).toEqual(["Vera as pass", "Vera as null"]);
});

test("whoever has pressed the button before the page began anew needn't do so again", async () => {
  const call = follow();
  // Not awaited, so that end() comes while the request is under way, as when the page is loaded
  // anew. The new page finds the waiting name, joins with it and clears it.
  void call.join("Vera");
  call.end();
  const reloaded = follow();
  await reloaded.resume();
  expect([reloaded.state.get().name, readWaitingGuest("link")]).toEqual(["inCall", null]);
});

test("a guest whom the call turns down stays the same one for it", async () => {
  const call = follow();
  await call.join("Vera");
  call.outOfRoom("removed");
  expect(call.state.get().name).toBe("removed");
  // The detail marks this as the call's own refusal. After the plain Error of the earlier test the
  // pass was dropped; after this one it is kept and sent even with another name.
  const refusal = create(DomainErrorSchema, { detail: { case: "call", value: {} } });
  join.mockRejectedValue(new UlmeraError(9, "taken out", refusal));
  const reloaded = follow();
  await reloaded.resume();
  await reloaded.join("Anybody");
  expect(reloaded.state.get()).toEqual({ name: "preview", hasFailed: true });
  expect(asked.slice(-2)).toEqual(["Vera as pass", "Anybody as pass"]);
  // The rejection above is a lasting one, and beforeEach wouldn't take it away from the tests that
  // follow.
  join.mockImplementation(async () => answer());
});

test("a pass that is no longer good ends the call, but not the next one", async () => {
  const call = follow();
  await call.join("Vera");
  // The first argument given to startGuestClient carries the callback through which a client
  // reports that its pass is no longer good.
  const [pass] = vi.mocked(startGuestClient).mock.lastCall ?? [];
  pass?.onAuthLost();
  expect([call.state.get().name, readGuestCallSession("link")]).toEqual(["expired", null]);
  const next = { calls: { joinAsGuest: async () => {}, absorbParticipant } };
  vi.mocked(startGuestClient).mockReturnValue(next as never);
  call.backToPreview();
  await call.join("Vera");
  // The old pass reports its loss once more, with the guest already in again on a newer client. A
  // late report must not end that call.
  pass?.onAuthLost();
  expect(call.state.get().name).toBe("inCall");
});

test("whoever closes the page on the way in isn't let in any more", async () => {
  const call = follow();
  // The request is out before end() and its answer still arrives, but no client may be started
  // from it.
  const joining = call.join("Vera");
  call.end();
  await joining;
  expect(startGuestClient).not.toHaveBeenCalled();
});

const whole = { token: "t", selfId: "s", timelineId: "l", displayName: "d" };
// An empty token, a number as an id, JSON that is no object, broken JSON and no text at each give
// null, neither an exception nor half a session.
test.each([
  [JSON.stringify(whole), whole],
  [JSON.stringify({ ...whole, token: "" }), null],
  [JSON.stringify({ ...whole, selfId: 1 }), null],
  ["null", null],
  ["{", null],
  [null, null],
])("of %j a guest is %j", (text, session) => {
  expect(parseGuestCallSession(text)).toEqual(session);
});
