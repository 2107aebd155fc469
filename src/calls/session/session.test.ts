// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { type CallParticipant, CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { JoinCallAsGuestResponseSchema } from "@proto/ulmera/v1/rpc/call_pb";
import { PreviewLinkResponseSchema } from "@proto/ulmera/v1/rpc/invite_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import {
  readCallResumeMuted,
  readCallResumeRing,
  takeCallResumeId,
  writeCallResumeId,
  writeCallResumeMuted,
  writeCallResumeRing,
} from "@/derived/calls/call-resume";
import {
  activeCallSessionStore,
  CallMinimizedMode,
  callStateStore,
  endCallSessionLocally,
  setCallMinimized,
  setCallReconnecting,
} from "@/derived/calls/call-session";
import { isInCallStore } from "@/derived/calls/is-in-call";
import { outgoingRing } from "@/derived/calls/outgoing-ring";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { makeChat, TestClient } from "@/shell/testing/test-client";
import { uiSounds } from "@/shell/ui-sounds";
import { SyncPhase } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { loadCallRoles } from "./call-roles";
import { cancelJoin, endCallsWithClient, joinCall, joinCallByLink } from "./joining";
import { leaveCall } from "./leaving";
import { startCallObserver } from "./membership";
import { watchOutgoingRing } from "./outgoing-ring-end";
import { resumeCall } from "./resuming";
import { acceptCall, enterCallOf } from "./starting";

/**
 * The mock factory below is moved above the imports, so the toast has to be made in a hoisted
 * block to exist by then. It is a function with an error method of its own, and both are counted
 * separately.
 */
const toast = vi.hoisted(() => Object.assign(vi.fn(), { error: vi.fn() }));
vi.mock("sonner", () => ({ toast }));

const [callX, callY, boris] = [randomUuid(), randomUuid(), randomUuid()];
/**
 * Each test gets a new client before it begins. The helpers below read this variable when they are
 * called, so they work on the client of the running test.
 */
let client: TestClient;
/**
 * What has to be stopped after a test. Tests push further stop functions here, so that a watcher
 * they start doesn't live on into the next one.
 */
let stops: (() => void)[] = [];

const person = (userId: string): CallParticipant =>
  create(CallParticipantSchema, { userId: uuidFromString(userId) });
/**
 * Replaces the whole roster. Without user ids it leaves an empty list under the call, which isn't
 * the same as no entry at all; removeRoster below makes the latter.
 */
const setRoster = (callId: string, ...userIds: string[]) =>
  client.stores.callParticipants.setKey(callId, userIds.map(person));
/**
 * A call without an entry reads as an empty list here, so a test that has to tell the two apart
 * can't use this.
 */
const rosterOf = (callId: string) =>
  (client.stores.callParticipants.get(callId) ?? []).map(
    ({ userId }) => uuidToString(userId) ?? "",
  );
const said = () => toast.mock.calls.map(([text]) => text);
const activeId = () => activeCallSessionStore.get()?.callId ?? null;

/** The service, which answers a join when a test says so. */
const answers = new Map<string, () => void>();
/**
 * One millisecond of fake time is enough to let waiting promises go on and to run timers that are
 * due at once.
 */
const settle = () => vi.advanceTimersByTimeAsync(1);
/**
 * Lets one waiting join go through. The first settle gives the join time to reach the mock and
 * leave its resolver in the map; without it the optional call would silently do nothing. The
 * second lets the code behind the join finish. A resolver stays in the map, but calling it again
 * has no effect, since a promise settles once.
 */
const answer = async (callId: string) => {
  await settle();
  answers.get(callId)?.();
  await settle();
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(uiSounds.leave, "play").mockReturnValue();
  client = new TestClient();
  // The join hangs until the test answers it, which leaves room to cancel, to join elsewhere or to
  // sign out meanwhile.
  client.calls.join.mockImplementation(async (callId) => {
    await new Promise<void>((resolve) => answers.set(callId, resolve));
    // The roster is read after the wait, so whoever came or went in between is kept. A user who
    // was listed already, as from another device, stands there twice afterwards.
    setRoster(callId, ...rosterOf(callId), client.selfId);
    return { livekitToken: "token", livekitUrl: "url", mediaPolicy: undefined };
  });
  client.calls.leave.mockImplementation(async (callId) => {
    // Drops every entry of the user, also the second one that a join may have added.
    setRoster(callId, ...rosterOf(callId).filter((id) => id !== client.selfId));
  });
  const work: ClientWork[] = [
    endCallsWithClient,
    startCallObserver,
    loadCallRoles,
    watchOutgoingRing,
  ];
  // The watchers start only after the mocks are in place, and before the test changes any store.
  stops = work.map((start) => start(client.asClient()));
});
// The watchers are stopped before the session is ended. The toast is made once for all tests, so
// its calls are cleared by hand; otherwise the next test would count them too.
afterEach(() => {
  for (const stop of stops) stop();
  endCallSessionLocally();
  vi.useRealTimers();
  vi.restoreAllMocks();
  toast.mockClear();
  toast.error.mockClear();
});

/**
 * The join must not be awaited before it is answered: the mock holds it until then, and the test
 * would hang.
 */
const enter = async (callId: string) => {
  const joining = joinCall(callId);
  await answer(callId);
  await joining;
};

// The last join gets no answer from the test. If it asked the service again, it would hang, and
// the count of joins would be 2 instead of 1.
test("two quick joins are one, and a join of the running call asks nobody", async () => {
  const joining = [joinCall(callX), joinCall(callX)];
  // Checked before anything is awaited: the connecting state has to be there as soon as joinCall
  // returns.
  expect(callStateStore.get().isConnecting).toBe(true);
  await answer(callX);
  const [first, second] = await Promise.all(joining);
  expect(first).toBe(second);
  expect(await joinCall(callX)).toBe(first);
  expect(client.calls.join).toHaveBeenCalledTimes(1);
  expect(callStateStore.get()).toMatchObject({ activeSession: first, isConnecting: false });
});

test("whoever joins from outside the chat sees its people's roles", async () => {
  const hikes = makeChat({ callId: uuidFromString(callX) });
  const hikesId = uuidToString(hikes.id) ?? "";
  client.stores.chats.setKey(hikesId, hikes);
  await enter(callX);
  // The whole list of calls is compared, so showing the chat twice would fail as well. The same id
  // has to be hidden again on leaving, and once only.
  expect(client.chats.show.mock.calls).toEqual([[hikesId]]);
  expect(client.chats.listParticipants.mock.calls.map(([chatId]) => chatId)).toEqual([hikesId]);
  await leaveCall();
  expect(client.chats.hide.mock.calls).toEqual([[hikesId]]);
});

test("a call that a dialog would hide begins small, above it", async () => {
  document.body.innerHTML = '<div role="dialog" data-state="open"></div>';
  await enter(callX);
  // Cleared before the check, so a failing expectation doesn't leave the dialog in the document
  // for the tests that follow.
  document.body.replaceChildren();
  const small = { isMinimized: true, minimizedMode: CallMinimizedMode.Floating };
  expect(callStateStore.get()).toMatchObject(small);
});

test("whoever goes from one call to another leaves the first one quietly", async () => {
  setRoster(callX, boris);
  await enter(callX);
  // A new version of the page waits for both of them.
  const outside = vi.fn();
  // Listens only once the first call is entered, so that entering isn't counted. From here to the
  // end of the switch the store must not change, although there is no active session for a while.
  stops.push(isInCallStore.listen(outside));
  const joining = joinCall(callY);
  await settle();
  // A slow answer: the old room must not stay open meanwhile.
  await vi.advanceTimersByTimeAsync(1000);
  // Between the two calls the old session is gone already and the new one isn't there yet; only
  // isConnecting says that the user is on the way.
  expect(callStateStore.get()).toMatchObject({ activeSession: null, isConnecting: true });
  await answer(callY);
  await joining;
  // The user is off the first roster and Boris still on it, so the first call was left at the
  // service too and not just on this page.
  expect([activeId(), rosterOf(callX)]).toEqual([callY, [boris]]);
  // The message about a removal comes after a delay of 300 ms, so its absence means something only
  // after a wait longer than that.
  await vi.advanceTimersByTimeAsync(1000);
  expect(toast).not.toHaveBeenCalled();
  expect(uiSounds.leave.play).not.toHaveBeenCalled();
  expect(outside).not.toHaveBeenCalled();

  // A refusal has to reach the caller as an error and must also end the connecting state, or the
  // page would seem to connect for ever.
  client.calls.join.mockRejectedValueOnce(new Error("refused"));
  await expect(joinCall(callX)).rejects.toThrow("refused");
  expect(callStateStore.get().isConnecting).toBe(false);
});

// The first join is answered although the second has replaced it. It yields null, and the seat it
// took is given back: the first roster is empty in the end, the second holds the user alone.
test("of two joins the later one counts, in whatever order the service answers", async () => {
  const joining = [joinCall(callX), joinCall(callY)];
  await answer(callX);
  await answer(callY);
  expect(await joining[0]).toBeNull();
  expect([activeId(), rosterOf(callX), rosterOf(callY)]).toEqual([callY, [], [client.selfId]]);
});

// Each row gives what happens between the cancelling and the answer, then the call that is active
// in the end and whether anybody is on its roster. In both rows the service is asked once: whoever
// asks again for the same call takes up the request that is still running.
test.each<[string, () => void, string | null, boolean]>([
  ["is left", () => {}, null, false],
  ["opens for whoever asks again", () => void joinCall(callX), callX, true],
])("a cancelled call %s", async (_, afterwards, active, isInside) => {
  const joining = joinCall(callX);
  await settle();
  cancelJoin();
  // Cancelling shows at once, without waiting for the service to answer.
  expect(callStateStore.get().isConnecting).toBe(false);
  afterwards();
  await answer(callX);
  await joining;
  expect([activeId(), rosterOf(callX).length > 0]).toEqual([active, isInside]);
  expect(client.calls.join).toHaveBeenCalledTimes(1);
});

test("a join that is never answered holds up nobody", async () => {
  void joinCall(callX);
  await settle();
  cancelJoin();
  // This would hang if the second join waited for the first, which has no answer yet.
  await enter(callY);
  expect(activeId()).toBe(callY);
  // Much later. By then the user has no need of it.
  await answer(callX);
  expect([activeId(), rosterOf(callX)]).toEqual([callY, []]);
});

// The join by link gets into the same call while the plain join is still waiting. When that one is
// answered late, giving back its seat would throw the user out of the call the link has opened, so
// no leave may be sent.
test("a late answer leaves the call alone that a link has led into meanwhile", async () => {
  void joinCall(callX);
  await settle();
  const me = { callId: uuidFromString(callX) };
  client.calls.joinAsGuest.mockResolvedValueOnce(create(JoinCallAsGuestResponseSchema, { me }));
  const joining = joinCallByLink("secret");
  await answer(callX);
  await joining;
  expect([activeId(), client.calls.leave.mock.calls]).toEqual([callX, []]);
});

test("whoever talks on another device gives back the seat that a cancelled call took", async () => {
  // The user is on the roster before the join, so being listed there can't be taken as a sign that
  // this page holds no seat. The leave has to be sent all the same, once.
  setRoster(callX, boris, client.selfId);
  const joining = joinCall(callX);
  await settle();
  cancelJoin();
  await answer(callX);
  expect(await joining).toBeNull();
  expect(client.calls.leave.mock.calls).toEqual([[callX]]);
});

test("an answer that comes after the user has signed out opens nothing for the next one", async () => {
  const joining = joinCall(callX);
  await settle();
  clientAtom.set(null);
  // The array is emptied while its functions are called, so the cleanup after the test doesn't
  // stop them a second time.
  for (const stop of stops.splice(0)) stop();
  const next = new TestClient();
  // The next client answers at once and with a token of its own, which shows whose answer opened
  // the session. The answer given below reaches only the join of the first client.
  next.calls.join.mockResolvedValue({ livekitToken: "token of the next one" });
  const joiningNext = joinCall(callX);
  await answer(callX);
  expect(await joining).toBeNull();
  expect(await joiningNext).toBe(activeCallSessionStore.get());
  expect(activeCallSessionStore.get()?.livekitToken).toBe("token of the next one");
  // The seat belongs to the user who has signed out, so it must not be given back through the next
  // one's client.
  expect(next.calls.leave).not.toHaveBeenCalled();
});

test("a page that begins with a call's link waits for the chat that the call belongs to", async () => {
  const me = { callId: uuidFromString(callX) };
  client.calls.joinAsGuest.mockResolvedValueOnce(create(JoinCallAsGuestResponseSchema, { me }));
  client.stores.syncPhase.set(SyncPhase.Bootstrapping);
  const joined = joinCallByLink("secret");
  await settle();
  expect(activeId()).toBeNull();
  // The chat is in the store before the phase turns Live, so the session that opens then can name
  // it. Opened any earlier, it would have no chat id.
  client.stores.chats.setKey("hikes", makeChat({ callId: uuidFromString(callX) }));
  client.stores.syncPhase.set(SyncPhase.Live);
  expect(await joined).toMatchObject({ chatId: "hikes" });
});

test("a link leads into its call, under the user's own name", async () => {
  const answerTo = (callId?: string) =>
    create(JoinCallAsGuestResponseSchema, {
      me: { callId: callId ? uuidFromString(callId) : undefined },
    });
  // No chat in the store has this call, so the session opens with a null chatId and isn't held up
  // by that.
  client.calls.joinAsGuest.mockResolvedValueOnce(answerTo(callX));
  expect(await joinCallByLink("secret")).toMatchObject({ callId: callX, chatId: null });
  expect(client.calls.joinAsGuest).toHaveBeenCalledWith("secret", "user");
  // To leave it and come back would end it for somebody who is alone.
  const chat = makeChat({ callId: uuidFromString(callX) });
  const kind = { case: "call", value: { chat } } as const;
  // The preview says that the link leads to the call that is running. The same session comes back,
  // enlarged again, and joinAsGuest stays at one call.
  client.invites.previewLink.mockResolvedValueOnce(create(PreviewLinkResponseSchema, { kind }));
  setCallMinimized(true);
  expect(await joinCallByLink("secret")).toBe(activeCallSessionStore.get());
  expect(callStateStore.get().isMinimized).toBe(false);
  expect(client.calls.joinAsGuest).toHaveBeenCalledTimes(1);
  // An answer without a call id is an error and not a call without an id.
  client.calls.joinAsGuest.mockResolvedValueOnce(answerTo());
  await expect(joinCallByLink("other")).rejects.toThrow("response without call id");
});

test("a page that takes the call over ends it in the others, without a word", async () => {
  await enter(callX);
  // The messages between pages come through a real channel and the wait below is a real timeout,
  // so fake time has to end first.
  vi.useRealTimers();
  const otherTab = new BroadcastChannel("ulmera:call-state-sync");
  // The claim for another call comes first and has to be ignored, which the check at the start of
  // the second round shows. Only the claim for the running call ends it.
  for (const callId of [callY, callX]) {
    expect(activeId()).toBe(callX);
    otherTab.postMessage({ type: "claim", callId, tabId: "other" });
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  otherTab.close();
  expect([activeId(), takeCallResumeId()]).toEqual([null, null]);
  // The other page is in the call under the same user, so a leave sent from here would take the
  // user out of it there as well.
  expect(client.calls.leave).not.toHaveBeenCalled();
  expect(uiSounds.leave.play).not.toHaveBeenCalled();
});

// The instance id tells one session from a later one of the same call. The old id, used again
// after the second entry, must not end the new session.
test("leaving is done at once, also without a line, and never hits a newer call", async () => {
  await enter(callX);
  const { instanceId } = callStateStore.get();
  client.calls.leave.mockRejectedValueOnce(new Error("no line"));
  const leaving = leaveCall(instanceId);
  // Checked before the leave is awaited: the session ends on the page first. The refused request
  // behind it must not come out as an error either.
  expect(activeId()).toBeNull();
  await leaving;
  await enter(callX);
  await leaveCall(instanceId);
  expect(activeId()).toBe(callX);
});

test("who is removed hears it once, also after a time away, but not while the line is down", async () => {
  setRoster(callX, boris);
  await enter(callX);
  await leaveCall();
  // The user's own leaving may have played the sound, so counting starts anew here. The one play
  // expected at the end is then that of the removal.
  vi.mocked(uiSounds.leave.play).mockClear();
  await enter(callX);
  // News of the last leave that come late.
  setRoster(callX, boris);
  // The user is missing from the roster and back on it in the same moment. Such a gap isn't a
  // removal, so the call still runs a second later.
  setRoster(callX, boris, client.selfId);
  await vi.advanceTimersByTimeAsync(1000);
  expect(activeId()).toBe(callX);

  // While the call reconnects, a roster without the user proves nothing: even two minutes of it
  // end no call.
  setCallReconnecting(true);
  setRoster(callX, boris);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(activeId()).toBe(callX);
  setCallReconnecting(false);
  // The same news come twice, and yet there may be only one message and one sound.
  setRoster(callX, boris);
  setRoster(callX, boris);
  await vi.advanceTimersByTimeAsync(1000);
  expect(activeId()).toBeNull();
  expect(said()).toEqual(["You were removed from the call"]);
  expect(uiSounds.leave.play).toHaveBeenCalledTimes(1);
});

// The number is how long a test waits. An empty roster and a return to Live need a second at most;
// a roster that just vanishes is noticed by a check that comes round within 61 seconds. In no row
// is anybody else left in the call, so nobody is told of a removal.
test.each<[string, () => void, number]>([
  ["that has emptied ends at once", () => setRoster(callX), 1000],
  ["that nobody knows ends with the next check", () => removeRoster(), 61_000],
  [
    "that ended without a line ends when it is back",
    () => {
      client.stores.syncPhase.set(SyncPhase.Reconnecting);
      removeRoster();
      client.stores.syncPhase.set(SyncPhase.Live);
    },
    1000,
  ],
])("a call %s, without a word", async (_, happen, ms) => {
  await enter(callX);
  happen();
  await vi.advanceTimersByTimeAsync(ms);
  expect([activeId(), said()]).toEqual([null, []]);
});
/**
 * Takes the entry away altogether. The table above calls it from within functions, since this
 * constant has no value yet while the table is built.
 */
const removeRoster = () => client.stores.callParticipants.delKey(callX);

test.each<[string, string[], string | null]>([
  ["is taken up again", [boris], callX],
  ["is over when nobody is there any more", [], null],
])("after a reload the call %s", async (_, people, active) => {
  client.stores.syncPhase.set(SyncPhase.Bootstrapping);
  stops.push(resumeCall(client.asClient(), callX));
  setRoster(callX, ...people);
  await settle();
  // Before the first sync is done nobody is joined, even though the roster has arrived already.
  expect(client.calls.join).not.toHaveBeenCalled();
  client.stores.syncPhase.set(SyncPhase.Live);
  await answer(callX);
  expect(activeId()).toBe(active);
  // Only once.
  endCallSessionLocally();
  // A later loss of the line also goes through Live again. The resuming must have ended by then,
  // so the count stays at 1 for the first row and 0 for the second.
  client.stores.syncPhase.set(SyncPhase.Reconnecting);
  client.stores.syncPhase.set(SyncPhase.Live);
  await settle();
  expect(client.calls.join).toHaveBeenCalledTimes(active ? 1 : 0);
});

test("a call is found by a second reload too, until the user has chosen another", async () => {
  const reload = () => {
    client.stores.syncPhase.set(SyncPhase.Bootstrapping);
    writeCallResumeId(callX);
    stops.push(resumeCall(client.asClient(), callX));
  };
  setRoster(callX, boris, client.selfId);
  reload();
  // The id can still be found while the resuming waits for Live, so a page that is loaded again at
  // this point doesn't lose the call.
  expect(takeCallResumeId()).toBe(callX);
  reload();
  // The user picks another call while two resumes are waiting. When Live comes, neither may join:
  // the only request is the one for the chosen call, whose id is now the one to resume.
  await enter(callY);
  client.stores.syncPhase.set(SyncPhase.Live);
  await settle();
  expect([activeId(), takeCallResumeId()]).toEqual([callY, callY]);
  expect(client.calls.join).toHaveBeenCalledTimes(1);
  await leaveCall();

  // Whoever cancels it isn't seen there any more.
  reload();
  client.stores.syncPhase.set(SyncPhase.Live);
  await settle();
  // Cancelled while the service is still being asked. The late answer must leave the user off the
  // roster, Boris on it and no id behind for another reload.
  cancelJoin();
  await answer(callX);
  expect([activeId(), rosterOf(callX), takeCallResumeId()]).toEqual([null, [boris], null]);
});

test("a line that breaks on the way back keeps nobody out of the call, only the service does", async () => {
  setRoster(callX, boris, client.selfId);
  writeCallResumeId(callX);
  client.calls.join.mockRejectedValueOnce(new UlmeraError(StatusCode.Unavailable, "lost"));
  resumeIt();
  await settle();
  // The line is down for a minute. The id is kept, but nobody asks again in that time; the second
  // request goes out only with Live.
  client.stores.syncPhase.set(SyncPhase.Reconnecting);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([client.calls.join.mock.calls.length, takeCallResumeId()]).toEqual([1, callX]);
  client.stores.syncPhase.set(SyncPhase.Live);
  await answer(callX);
  expect(activeId()).toBe(callX);

  endCallSessionLocally();
  writeCallResumeId(callX);
  client.calls.join.mockRejectedValueOnce(new UlmeraError(StatusCode.PermissionDenied, "no"));
  resumeIt();
  await vi.advanceTimersByTimeAsync(60_000);
  // One request was lost, one was answered and this one was refused, which makes 3. A refusal by
  // the service is final: no further request follows within the minute, and the id is gone.
  expect([client.calls.join.mock.calls.length, takeCallResumeId()]).toEqual([3, null]);
});

test("whoever went on by phone while the page loaded stays there", async () => {
  setRoster(callX, boris, client.selfId);
  writeCallResumeId(callX);
  client.calls.isElsewhere.mockResolvedValueOnce(true);
  resumeIt();
  await settle();
  expect(callStateStore.get()).toMatchObject({ activeSession: null, isConnecting: false });
  // No join was sent, and the id is given up, so a further reload doesn't bring the call back here
  // either.
  expect([takeCallResumeId(), client.calls.join.mock.calls]).toEqual([null, []]);
});

test.each([
  ["stays so after a reload", resumeIt, true],
  ["is heard in the next call that they join", () => void joinCall(callX), false],
])("whoever was muted %s", async (_, getIn, isMuted) => {
  setRoster(callX, boris);
  // The mark is set before getting in, as a former page would have left it. Resuming keeps it, a
  // join by the user's own choice clears it.
  writeCallResumeMuted(true);
  getIn();
  await answer(callX);
  expect([activeId(), readCallResumeMuted()]).toEqual([callX, isMuted]);
});
/**
 * A declaration and not a constant, because a table above names it directly and is built before
 * this point is reached.
 */
function resumeIt() {
  stops.push(resumeCall(client.asClient(), callX));
}

const addDirectChat = () =>
  client.addChat({
    kind: ChatKind.DIRECT,
    callId: uuidFromString(callX),
    dmUserAId: uuidFromString(client.selfId),
    dmUserBId: uuidFromString(boris),
  });
/**
 * Enters through the chat as a button does. It answers only the first call, so the chat that is
 * given must belong to that one.
 */
const call = async (chatId: string) => {
  const entering = enterCallOf(chatId);
  await answer(callX);
  await entering;
};

test("a person is rung until they come, and only when nobody is in the call", async () => {
  const chatId = addDirectChat();
  await call(chatId);
  expect(outgoingRing.get()).toEqual({
    chatId,
    callId: callX,
    peerUserId: boris,
    endedReason: null,
  });
  // Boris comes, which ends the ringing but not the call. He is still on the roster after the user
  // leaves, so the second entry rings nobody.
  setRoster(callX, client.selfId, boris);
  expect([outgoingRing.get(), activeId()]).toEqual([null, callX]);
  await leaveCall();
  await call(chatId);
  expect([outgoingRing.get(), activeId()]).toEqual([null, callX]);
  await leaveCall();

  await call(client.addChat({ kind: ChatKind.GROUP, callId: uuidFromString(callX) }));
  expect([outgoingRing.get(), activeId()]).toEqual([null, callX]);
});

test.each([
  ["who hung up in the same moment is called back", true],
  ["who hangs up later isn't", false],
])("somebody %s", async (_, isCrossing) => {
  const chatId = addDirectChat();
  setRoster(callX, boris);
  const accepting = acceptCall({ chatId, callId: callX, fromUserId: boris });
  await answer(callX);
  await accepting;
  // The first news after the join decide. Without a crossing they still name Boris, which ends the
  // watch, and his absence in the next news rings nobody. With a crossing the first news already
  // lack him, so he is rung.
  if (!isCrossing) setRoster(callX, boris, client.selfId);
  setRoster(callX, client.selfId);
  expect([activeId(), outgoingRing.get()?.peerUserId]).toEqual([
    callX,
    isCrossing ? boris : undefined,
  ]);
});

test("whoever was called before a reload is rung until the same moment", async () => {
  await call(addDirectChat());
  await vi.advanceTimersByTimeAsync(30_000);
  // The end of the ringing is read before the session ends and written back after it, which leaves
  // what a reload would find.
  const endsAtMs = readCallResumeRing();
  endCallSessionLocally();
  writeCallResumeRing(endsAtMs);
  resumeIt();
  await answer(callX);
  expect(outgoingRing.get()).toMatchObject({ callId: callX, peerUserId: boris });
  // 30 seconds before the reload and 15 after it make 45, the whole length of a ring. A ring begun
  // anew would still be running now.
  await vi.advanceTimersByTimeAsync(15_000);
  expect([said(), activeId()]).toEqual([["No answer"], null]);
});

test("who is early for a meeting of two waits there", async () => {
  const entering = enterCallOf(addDirectChat(), { rings: false });
  await answer(callX);
  await entering;
  // Longer than the 45 seconds after which an unanswered ring would have ended the call.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([outgoingRing.get(), activeId()]).toEqual([null, callX]);
});

test("who isn't answered is told so and is out of the call; who can't get in is told why", async () => {
  const chatId = addDirectChat();
  await call(chatId);
  await vi.advanceTimersByTimeAsync(45_000);
  expect(said()).toEqual(["No answer"]);
  // The empty roster shows that the call was left at the service too, not only closed on the page.
  expect([activeId(), rosterOf(callX)]).toEqual([null, []]);

  client.calls.join.mockRejectedValueOnce(new Error("refused"));
  // The refusal doesn't come out of enterCallOf as an error; it becomes one message. Ringing
  // starts only after a successful join, so there is none here.
  await enterCallOf(chatId);
  expect(toast.error).toHaveBeenCalledTimes(1);
  expect(outgoingRing.get()).toBeNull();
});
