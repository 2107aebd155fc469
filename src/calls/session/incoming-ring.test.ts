// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { EphemeralEventSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ephemeralListeners } from "@/client/current-client";
import { endCallSessionLocally, setCallSession } from "@/derived/calls/call-session";
import { incomingCallStore } from "@/derived/calls/incoming-call";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { makeCallSession, TestClient } from "@/shell/testing/test-client";
import * as sounds from "@/shell/ui-sounds";
import { dismissIncomingCall, watchIncomingCalls } from "./incoming-ring";
import { playRingtone } from "./ringtone";

const [callId, kira] = [randomUuid(), randomUuid()];
let client: TestClient;
let chatId: string;
let stops: (() => void)[];
const ringtone = {
  start: vi.spyOn(sounds, "startRingtone"),
  stop: vi.spyOn(sounds, "stopRingtone"),
};

beforeEach(() => {
  // The clock is faked before the watchers start: the ring's end is a timeout and its remaining
  // time comes from Date.now(), so both have to move together.
  vi.useFakeTimers({ now: 1_000_000 });
  for (const spy of Object.values(ringtone)) spy.mockReset();
  client = new TestClient();
  const [dmUserAId, dmUserBId] = [client.selfId, kira].map(uuidFromString);
  chatId = client.addChat({
    kind: ChatKind.DIRECT,
    callId: uuidFromString(callId),
    dmUserAId,
    dmUserBId,
  });
  stops = [watchIncomingCalls, playRingtone].map((start) => start(client.asClient()));
});
afterEach(() => {
  // Stopping the watchers also drops the ring and the quiet times, which live in the module and
  // would silence the same call in the next test. It comes before the session's end, which would
  // make a running watcher look for calls again.
  for (const stop of stops) stop();
  endCallSessionLocally();
  vi.useRealTimers();
});

/** Who is in the call, and for how many seconds. */
const setRoster = (people: Record<string, number>, id = callId) =>
  client.stores.callParticipants.setKey(
    id,
    Object.entries(people).map(([userId, seconds]) =>
      create(CallParticipantSchema, {
        userId: uuidFromString(userId),
        joinedAtMs: BigInt(Date.now() - seconds * 1000),
      }),
    ),
  );
/**
 * Plays the service's announcement, which rings without a look at the roster. The given fields
 * come last, so a case can take the caller away.
 */
const callHere = (id = callId, fields: object = {}) => {
  const value: MessageInitShape<typeof EphemeralEventSchema>["kind"] = {
    case: "incomingCall",
    value: {
      chatId: uuidFromString(chatId),
      callId: uuidFromString(id),
      fromUserId: uuidFromString(kira),
      ...fields,
    },
  };
  const event = create(EphemeralEventSchema, { kind: value });
  for (const listener of ephemeralListeners) listener(event);
};
const isRinging = () => incomingCallStore.get() !== null;
/**
 * Counts the whole seconds until the ring ends, 0 if there is none. The limit of 100 makes an
 * endless ring fail the test instead of hanging it.
 */
const ringingFor = () => {
  let seconds = 0;
  for (; isRinging() && seconds < 100; seconds++) vi.advanceTimersByTime(1000);
  return seconds;
};

// The last column is what is left of 45 s: a caller who joined 10 s ago leaves 35, and one who
// joined 45 s ago leaves 0, which no longer rings.
test.each<[string, () => void, number]>([
  ["that the service tells of rings for 45 s", () => callHere(), 45],
  ["without its caller's name doesn't", () => callHere(callId, { fromUserId: undefined }), 0],
  ["that began 10 s ago rings for the rest", () => setRoster({ [kira]: 10 }), 35],
  ["that began 45 s ago doesn't", () => setRoster({ [kira]: 45 }), 0],
  ["answered already doesn't", () => setRoster({ [kira]: 1, [client.selfId]: 0 }), 0],
  [
    "of a group doesn't",
    () => {
      const id = randomUuid();
      client.addChat({ kind: ChatKind.GROUP, callId: uuidFromString(id) });
      setRoster({ [kira]: 1 }, id);
    },
    0,
  ],
  [
    "is no reason to interrupt another",
    () => {
      // The session has to stand before the roster changes, because that change is when the
      // watcher decides.
      setCallSession(makeCallSession());
      setRoster({ [kira]: 1 });
    },
    0,
  ],
])("a call %s", (_, happen, seconds) => {
  happen();
  expect(ringingFor()).toBe(seconds);
});

test("the ring ends when somebody answers elsewhere, and when its caller has gone", () => {
  callHere();
  // The caller was heard of before they were seen.
  setRoster({});
  expect(isRinging()).toBe(true);
  setRoster({ [kira]: 0 });
  setRoster({});
  expect(isRinging()).toBe(false);

  // The ring that just ended made this caller quiet for 45 s, but that only holds back rings found
  // in the roster.
  callHere();
  setRoster({ [kira]: 0 });
  setRoster({ [kira]: 0, [client.selfId]: 0 });
  expect(isRinging()).toBe(false);
});

test("a ring that a page finds when it opens ends with its call too", () => {
  for (const stop of stops.splice(0)) stop();
  setRoster({ [kira]: 1 });
  // The first look at the roster starts this ring and notes its caller as seen; otherwise the
  // empty roster below wouldn't end it.
  stops = [watchIncomingCalls(client.asClient())];
  expect(isRinging()).toBe(true);
  setRoster({});
  expect(isRinging()).toBe(false);
});

test("whoever hangs up or declines isn't rung by who still sits there, but by a new call", () => {
  setRoster({ [kira]: 5, [client.selfId]: 0 });
  // Six seconds are well within the 45, so only the user's earlier visit keeps this silent. The
  // empty roster below wipes that visit out.
  setRoster({ [kira]: 6 });
  expect(isRinging()).toBe(false);
  setRoster({});
  setRoster({ [kira]: 0 });
  expect(isRinging()).toBe(true);

  dismissIncomingCall();
  setRoster({ [kira]: 0 });
  expect(isRinging()).toBe(false);
  callHere();
  expect(isRinging()).toBe(true);
});

test("what began during another call rings after it, for the rest of its time", () => {
  setCallSession(makeCallSession());
  setRoster({ [kira]: 0 });
  vi.advanceTimersByTime(20_000);
  expect(isRinging()).toBe(false);
  // No roster changes here: the end of the session alone makes the watcher go through the calls it
  // knows, with 45 - 20 = 25 s left.
  endCallSessionLocally();
  expect(ringingFor()).toBe(25);
});

test("it can be heard for as long as there is a question", () => {
  callHere();
  expect(ringtone.start).toHaveBeenLastCalledWith(0.8);
  ringtone.stop.mockClear();
  // The session is in the very call that rings, so nothing is left to ask and the sound stops,
  // whatever the incoming call store still holds.
  setCallSession(makeCallSession({ callId }));
  expect(ringtone.stop).toHaveBeenCalled();
});
