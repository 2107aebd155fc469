// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { iamClient } from "@/identity/identity";
import { distributionMode, releaseCycle } from "@/identity/public-config";
import { appConfig } from "@/lib/app-config";
import { TestClient } from "@/shell/testing/test-client";
import {
  createFriendInvite,
  friendInviteLink,
  friendInviteQuota,
  friendInvitesMock,
  parseFriendInvitesMock,
  useFriendInvites,
  watchFriendInvites,
} from "./friend-invites";

// The stores belong to the module, so values set by one test would reach the next. The mock goes
// back to what an unreadable stored text gives: switched off, with 3 left.
afterEach(() => {
  friendInvitesMock.set({ enabled: false, remaining: 3 });
  distributionMode.set("b2c");
  vi.restoreAllMocks();
});

/**
 * Mounts the hook anew at each call and reads it once, so the tests ask again after every change.
 */
const isOffered = () => renderHook(useFriendInvites).result.current.visible;
const left = () => friendInviteQuota.get().remaining;

test("how many may be invited is known from sign-in to sign-out, and offered to some", async () => {
  const invites = [] as [];
  const list = vi.spyOn(iamClient.invites, "list");
  // Queues one answer for one request: `give(2)` means 3 of 5 used and 2 left. It has to be called
  // before signing in, which sends the request at once.
  const give = (count: number) =>
    list.mockResolvedValueOnce({
      data: { invites, quota: { cap: 5, used: 5 - count, left: count } },
      error: null,
    });
  give(2);
  const signIn = () => watchFriendInvites(new TestClient().asClient());
  const signOut = signIn();
  await vi.waitFor(() => expect(left()).toBe(2));
  // Two invitations are left, yet nothing is offered until the release cycle is beta.
  expect(isOffered()).toBe(false);
  releaseCycle.set("beta");
  expect(isOffered()).toBe(true);
  // Leaving "b2c" and coming back wakes the watcher again, but it has already asked. The two calls
  // counted at the end are one for each sign-in.
  distributionMode.set("b2b");
  expect(isOffered()).toBe(false);
  distributionMode.set("b2c");
  signOut();
  expect(left()).toBeNull();
  give(0);
  const signOutAgain = signIn();
  // Waiting for 0 tells an answer of none left from the null that signing out leaves behind.
  await vi.waitFor(() => expect(left()).toBe(0));
  expect(isOffered()).toBe(false);
  signOutAgain();
  expect(list).toHaveBeenCalledTimes(2);
  releaseCycle.set(null);
});

// The release cycle isn't beta here, so it's the enabled mock that lets the offer show. Inviting
// lowers the mock from 1 to 0, and the watcher copies that into the quota synchronously, which is
// why nothing has to be waited for.
test("the developers' mock counts down and asks nobody", async () => {
  const create = vi.spyOn(iamClient.invites, "create");
  friendInvitesMock.set({ enabled: true, remaining: 1 });
  const stop = watchFriendInvites(new TestClient().asClient());
  expect(isOffered()).toBe(true);
  expect(await createFriendInvite("a@b.example")).toMatch(/#\/register\?invite=[\da-f-]{36}$/);
  expect([left(), friendInvitesMock.get().remaining, isOffered()]).toEqual([0, 0, false]);
  expect(create).not.toHaveBeenCalled();
  stop();
});

// Text that isn't JSON gives the defaults. A truthy 1 counts as enabled and 2.7 is rounded down to
// 2, while -1 is no count and becomes 3.
test.each([
  ["oops", false, 3],
  ['{"enabled":1,"remaining":2.7}', true, 2],
  ['{"remaining":-1}', false, 3],
])("the stored mock %s is read", (text, enabled, remaining) => {
  expect(parseFriendInvitesMock(text)).toEqual({ enabled, remaining });
});

test("a link has one slash before its route", () => {
  const { baseUrl } = appConfig.web;
  // Both slashes at the end have to go. The plus sign must come out as %2B, since a bare one in a
  // query is commonly read as a space.
  appConfig.web.baseUrl = "https://ulmera.example//";
  expect(friendInviteLink("a+b")).toBe("https://ulmera.example/#/register?invite=a%2Bb");
  appConfig.web.baseUrl = baseUrl;
});
