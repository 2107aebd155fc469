/*
 * Runs two pieces of client work against a test client and checks which calls they make and which
 * profile stays open. A test starts a work through start, which keeps the function that ends it
 * for the cleanup. Peeks and the call session belong to their modules and not to the client, so
 * they are reset after every test.
 */
import { create } from "@bufbuild/protobuf";
import { BlockSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ClientWork } from "@/client/tasks/client-work";
import { setCallSession } from "@/derived/calls/call-session";
import {
  closeProfilePeek,
  openProfilePeek,
  profilePeekUserId,
} from "@/derived/people/profile-peek";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { closeUserPeek, openUserPeek } from "@/shell/navigation/peeks";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { watchKnownUsers } from "./known-users";
import { watchPresenceInterest } from "./presence-interest";

let client: TestClient;
/**
 * Does nothing at first, so that the cleanup can call it even if a test has started no work.
 */
let stop = () => {};
const start = (work: ClientWork) => {
  stop = work(client.asClient());
};
/**
 * A timer runs only after the promise callbacks that are already queued, so a mocked request has
 * been answered and handled by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  client = new TestClient();
});
afterEach(() => {
  vi.useRealTimers();
  // The work ends before the peeks close, so it doesn't react to the cleanup itself.
  stop();
  closeProfilePeek();
  closeUserPeek();
  setCallSession(null);
});

test("presence is asked for while a person is on screen", () => {
  const boris = makeUser();
  start(watchPresenceInterest);
  expect(client.presence.setInterest).not.toHaveBeenCalled();
  openUserPeek(boris);
  // A new object with the same id is no new interest: the expected calls name boris once.
  openUserPeek({ ...boris });
  openProfilePeek("anna");
  closeProfilePeek();
  // Stopping withdraws both interests with empty lists, even that of the profile, which was empty
  // already.
  stop();
  expect(client.presence.setInterest.mock.calls).toEqual([
    ["peek", [idOf(boris)]],
    ["profile", ["anna"]],
    ["profile", []],
    ["peek", []],
    ["profile", []],
  ]);
});

test("a profile that nobody has closes, as soon as the service can tell", async () => {
  const boris = makeUser();
  client.users.getUsers.mockRejectedValueOnce(new Error("line lost"));
  client.users.getUsers.mockImplementation(async (ids) =>
    [boris].filter((one) => ids.includes(idOf(one))),
  );
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.useFakeTimers();
  start(watchKnownUsers);
  openProfilePeek(randomUuid());
  // Only the first, failed attempt has run here. A failure doesn't tell whether the person exists,
  // so the profile stays; the next attempt gets an empty answer and closes it.
  await vi.advanceTimersByTimeAsync(0);
  expect(profilePeekUserId.get()).not.toBeNull();
  await vi.runAllTimersAsync();
  expect(profilePeekUserId.get()).toBeNull();
  openProfilePeek(idOf(boris));
  await vi.runAllTimersAsync();
  expect(profilePeekUserId.get()).toBe(idOf(boris));
});

test("people of whom only the id is known are loaded once, and again after a failure", async () => {
  const blocked = idOf(makeUser());
  client.users.getUsers.mockRejectedValueOnce(new Error("line lost"));
  vi.spyOn(console, "error").mockImplementation(() => {});
  start(watchKnownUsers);
  const block = create(BlockSchema, { blockedUserId: uuidFromString(blocked) });
  client.stores.blocks.setKey(blocked, block);
  // Lets the failure arrive, which takes the id out of the asked ones before the next change.
  await settle();
  // The first of these changes asks again and notes the id before the answer is there, so the
  // second asks nothing. With the failed request that makes two calls.
  client.stores.blocks.setKey(blocked, { ...block });
  client.stores.blocks.setKey(blocked, { ...block });
  await settle();
  expect(client.users.getUsers.mock.calls).toEqual([[[blocked]], [[blocked]]]);
  // The next client has an empty world: nothing counts as asked for.
  stop();
  client = new TestClient();
  // The block is there before the work starts, and the call is expected without waiting:
  // subscribing reports the present blocks at once.
  client.stores.blocks.setKey(blocked, block);
  start(watchKnownUsers);
  expect(client.users.getUsers).toHaveBeenCalledTimes(1);
});
