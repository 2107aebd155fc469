// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { NotificationKind, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { toast } from "sonner";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  callStateStore,
  endCallSessionLocally,
  setCallSession,
} from "@/derived/calls/call-session";
import { disconnectReasons } from "@/media/media-room";
import { uuidFromString } from "@/schema/ids";
import { makeCallSession, TestClient } from "@/shell/testing/test-client";
import { outOfRoom } from "./out-of-room";

const { clientInitiated, duplicateIdentity, participantRemoved, connectionTimeout } =
  disconnectReasons;
/** How the media library calls a pass that isn't good any more. */
const userRejected = 12;

let client: TestClient;
beforeEach(() => {
  vi.useFakeTimers();
  client = new TestClient();
  toast.dismiss();
  setCallSession(makeCallSession());
});

afterEach(() => vi.useRealTimers());

const left = () => ({
  isInCall: callStateStore.get().activeSession !== null,
  requests: client.calls.leave.mock.calls.length,
  toasts: toast.getToasts().length,
});

test.each([
  ["closed by the page itself", clientInitiated, { isInCall: true, requests: 0, toasts: 0 }],
  ["closed for no known reason", null, { isInCall: true, requests: 0, toasts: 0 }],
  ["entered from another tab", duplicateIdentity, { isInCall: false, requests: 0, toasts: 0 }],
  ["left by order", participantRemoved, { isInCall: false, requests: 1, toasts: 1 }],
  ["out of reach", connectionTimeout, { isInCall: false, requests: 1, toasts: 0 }],
])("a room that was %s", (_, reason, expected) => {
  outOfRoom(callStateStore.get().instanceId, reason);
  vi.advanceTimersByTime(1000);
  expect(left()).toEqual(expected);
});

test("whoever was banned from the chat hears of that alone", () => {
  const { activeSession, instanceId } = callStateStore.get();
  outOfRoom(instanceId, participantRemoved);
  // The bell tells of it, a moment later than the room.
  const chatId = uuidFromString(activeSession?.chatId ?? "");
  const ban = create(NotificationSchema, { kind: NotificationKind.BANNED, chatId });
  client.stores.notifications.setKey("ban", ban);
  vi.advanceTimersByTime(1000);
  expect(left()).toEqual({ isInCall: false, requests: 1, toasts: 0 });
});

test.each([
  ["inside", connectionTimeout],
  ["at the door", userRejected],
])(
  "whoever was removed %s on the way in is told by the roster, and leaves nothing else",
  (_, reason) => {
    outOfRoom(callStateStore.get().instanceId, reason);
    expect(left().isInCall).toBe(true);
    endCallSessionLocally();
    setCallSession(makeCallSession());
    vi.advanceTimersByTime(1000);
    expect(left()).toEqual({ isInCall: true, requests: 0, toasts: 0 });
  },
);

test("the end of an older room leaves the next call alone", () => {
  const { instanceId } = callStateStore.get();
  setCallSession(makeCallSession());
  outOfRoom(instanceId, participantRemoved);
  expect(left()).toEqual({ isInCall: true, requests: 0, toasts: 0 });
});
