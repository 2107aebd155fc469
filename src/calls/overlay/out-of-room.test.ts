// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { NotificationKind, NotificationSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { toast } from "sonner";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { callStateStore, setCallSession } from "@/derived/calls/call-session";
import { disconnectReasons } from "@/media/media-room";
import { uuidFromString } from "@/schema/ids";
import { makeCallSession, TestClient } from "@/shell/testing/test-client";
import { reportEnd } from "../session/entry";
import { outOfRoom } from "./out-of-room";

const { clientInitiated, duplicateIdentity, participantRemoved, roomDeleted, connectionTimeout } =
  disconnectReasons;
/** How the media library calls a pass that isn't good any more. */
const userRejected = 12;
/**
 * The toasts are compared by their exact text, so a change of wording has to be made here too.
 */
const [removed, lost] = ["You were removed from the call", "Connection lost…"];

let client: TestClient;
// The clock is faked before anything can start a timer. Toasts live outside the client, so those
// of the test before have to be dismissed separately.
beforeEach(() => {
  vi.useFakeTimers();
  client = new TestClient();
  toast.dismiss();
  setCallSession(makeCallSession());
});

afterEach(() => vi.useRealTimers());

/**
 * What can be seen of an ending: whether the session still stands, how often the service was asked
 * to leave, and which toasts are up.
 */
const left = () => ({
  isInCall: callStateStore.get().activeSession !== null,
  requests: client.calls.leave.mock.calls.length,
  says: toast.getToasts().map((shown) => "title" in shown && shown.title),
});

/** Long enough for room, roster and chats to have spoken. */
const settle = () => vi.advanceTimersByTime(1000);

// A null reason is treated like the page's own closing: the session stays. A duplicate identity or
// a deleted room ends it without a request or a toast. The other reasons send one leave request
// and show one toast.
test.each<[string, number | null, boolean, ReturnType<typeof left>]>([
  ["closed by the page itself", clientInitiated, true, { isInCall: true, requests: 0, says: [] }],
  ["closed for no known reason", null, true, { isInCall: true, requests: 0, says: [] }],
  ["entered elsewhere", duplicateIdentity, true, { isInCall: false, requests: 0, says: [] }],
  ["left by order", participantRemoved, true, { isInCall: false, requests: 1, says: [removed] }],
  ["deleted with its chat", roomDeleted, true, { isInCall: false, requests: 0, says: [] }],
  ["out of reach", connectionTimeout, true, { isInCall: false, requests: 1, says: [lost] }],
  ["never reached", userRejected, false, { isInCall: false, requests: 1, says: [lost] }],
])("a room that was %s", (_, reason, wasIn, expected) => {
  outOfRoom(callStateStore.get().instanceId, { reason, wasIn });
  settle();
  expect(left()).toEqual(expected);
});

// The notification has a single chatId field, so a ban from a community puts the community's id
// there. Both kinds have to silence the removal toast.
test.each(["chatId", "communityId"] as const)("who was banned hears of that alone: %s", (lost) => {
  const { activeSession, instanceId } = callStateStore.get();
  // The room's end comes first and the ban second, with no time passing between them. A toast
  // shown at once would already be up when the ban arrives.
  outOfRoom(instanceId, { reason: participantRemoved, wasIn: true });
  // The bell tells of it, a moment later than the room.
  const chatId = uuidFromString(activeSession?.[lost] ?? "");
  const ban = create(NotificationSchema, { kind: NotificationKind.BANNED, chatId });
  client.stores.notifications.setKey("ban", ban);
  settle();
  expect(left()).toEqual({ isInCall: false, requests: 1, says: [] });
});

// The same room end without the roster's word gives one leave request and the toast for a lost
// line, as the table's last row shows. With "unlisted" following, the removal is told instead and
// no request goes out.
test("whoever was removed on the way in is told so by the roster", () => {
  outOfRoom(callStateStore.get().instanceId, { reason: userRejected, wasIn: false });
  void reportEnd("unlisted");
  settle();
  expect(left()).toEqual({ isInCall: false, requests: 0, says: [removed] });
});

// Here the roster speaks before the room does, and the room's timeout still decides what is said.
test("the service missing somebody without a line is no removal", () => {
  void reportEnd("unlisted");
  outOfRoom(callStateStore.get().instanceId, { reason: connectionTimeout, wasIn: true });
  settle();
  expect(left().says).toEqual([lost]);
});

// Both ends carry the id of the first session. The timeout alone would send a request and show a
// toast, but the second session begins before the clock moves on, so neither may happen and the
// new session has to stay.
test("the end of an older room leaves the next call alone", () => {
  const { instanceId } = callStateStore.get();
  outOfRoom(instanceId, { reason: connectionTimeout, wasIn: true });
  setCallSession(makeCallSession());
  outOfRoom(instanceId, { reason: participantRemoved, wasIn: true });
  settle();
  expect(left()).toEqual({ isInCall: true, requests: 0, says: [] });
});
