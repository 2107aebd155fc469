// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ActivitySchema, ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { BlockSchema, ContactSchema } from "@proto/ulmera/v1/domain/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MotionGlobalConfig } from "motion/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { playingOf } from "@/derived/people/now-playing";
import { uuidFromString } from "@/schema/ids";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ProfileDialog } from "./ProfileDialog";

// Animated elements jump to their final state, so no test has to wait for a transition.
MotionGlobalConfig.skipAnimations = true;

let client: TestClient;
const fields = { displayName: "Anna", handle: "anna", bio: "Walks" };

beforeEach(() => {
  // Comes before the client and the card are made, so that timers they start are already the fake
  // ones.
  vi.useFakeTimers();
  client = new TestClient();
  setMe({});
});
afterEach(() => {
  // The card is unmounted while there still is a client, since its components ask for the current
  // one. Clearing it afterwards keeps the next test from meeting this one's.
  cleanup();
  clientAtom.set(null);
  vi.useRealTimers();
});

/**
 * Writes a whole record each time, with the changes laid over the defaults. Fields left out go
 * back to those defaults and don't keep what an earlier call set.
 */
const setMe = (changed: Partial<typeof fields>) =>
  client.world.tables.users.setKey(
    client.selfId,
    makeUser({ id: uuidFromString(client.selfId), ...fields, ...changed }),
  );
const card = (userId = client.selfId) => (
  <TooltipProvider>
    <ProfileDialog userId={userId} open onOpenChange={() => {}} />
  </TooltipProvider>
);
const field = (name: string) => screen.getByRole<HTMLInputElement>("textbox", { name });
const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });
/**
 * The 100 ms of fake time let promises and short timers finish inside act, so the card has settled
 * before anything is expected of it.
 */
const during = (change: () => void) =>
  act(async () => {
    change();
    await vi.advanceTimersByTimeAsync(100);
  });
const press = (name: string) => during(() => fireEvent.click(screen.getByRole("button", { name })));

test("saving the profile takes along the status that was typed last, and only what changed", async () => {
  render(card());
  await press("Edit profile");
  type("Bio", " Walks far ");
  type("Custom status", "Away");
  await press("Save Changes");
  // The spaces typed round the bio are gone by the time it is sent.
  expect(client.users.updateProfile.mock.calls).toEqual([
    [{ displayName: "Anna", bio: "Walks far" }],
  ]);
  // The handle was never touched, so it is neither checked nor set.
  expect(client.users.setHandle).not.toHaveBeenCalled();
  expect(client.users.checkHandle).not.toHaveBeenCalled();
  // Saving sends the waiting status at once, and a single time.
  expect(client.users.setCustomStatus.mock.calls).toEqual([[{ text: "Away" }]]);
  expect(screen.getByRole("button", { name: "Edit profile" })).toBeTruthy();
});

test("who cancels has said nothing, and what is typed outlives changes of the record", async () => {
  render(card());
  await press("Edit profile");
  type("Custom status", "Away");
  type("Name", "Ann");
  // The record changes under the open editor. The name was typed in and stays "Ann", while the
  // untouched bio follows to "Runs".
  act(() => setMe({ displayName: "Anna L.", bio: "Runs" }));
  expect([field("Name").value, field("Bio").value]).toEqual(["Ann", "Runs"]);
  await press("Cancel");
  // Gives a status save that was still waiting ample time to run, so the next line proves that
  // Cancel stopped it.
  await act(() => vi.advanceTimersByTimeAsync(2000));
  expect(client.users.setCustomStatus).not.toHaveBeenCalled();
  await press("Edit profile");
  // Cancelling goes back to the record as it is now, not to the "Anna" with which editing began.
  expect(field("Name").value).toBe("Anna L.");
});

test("with whom the user has a chat can become a contact, unless they are blocked", async () => {
  const boris = makeUser({ displayName: "Boris" });
  const { users, contacts, blocks } = client.world.tables;
  users.setKey(idOf(boris), boris);
  render(card(idOf(boris)));
  const addButton = () => screen.queryByRole("button", { name: "Add to contacts" });
  // Boris is known but has no chat with the user yet, and the button needs one.
  expect(addButton()).toBeNull();
  await during(() => {
    client.addChat({
      kind: ChatKind.DIRECT,
      dmUserAId: boris.id,
      dmUserBId: uuidFromString(client.selfId),
    });
  });
  client.users.addContact.mockImplementation(async (userId) => {
    contacts.setKey(userId, create(ContactSchema, { contactUserId: boris.id }));
  });
  await press("Add to contacts");
  expect(client.users.addContact.mock.calls).toEqual([[idOf(boris)]]);
  expect(addButton()).toBeNull();
  // The hint replaces the whole row of buttons, so the one for writing must vanish as well.
  await during(() => blocks.setKey(idOf(boris), create(BlockSchema, { blockedUserId: boris.id })));
  expect(screen.getByText("You blocked this person")).toBeTruthy();
  expect(screen.queryByRole("button", { name: "Message" })).toBeNull();
});

test("the game in front is named first", () => {
  const { PLAYING, UNSPECIFIED } = ActivityType;
  const doing = (name: string, type = PLAYING, foreground = false) =>
    create(ActivitySchema, { name, type, foreground });
  // Mail isn't of the playing type and doesn't count, which leaves two games. Harbour is in front
  // and becomes the main one, so one is extra, yet the names keep the order of the list.
  const games = [doing("Chess"), doing("Mail", UNSPECIFIED), doing("Harbour", PLAYING, true)];
  expect(playingOf(games)).toMatchObject({
    main: { name: "Harbour" },
    extra: 1,
    names: "Chess, Harbour",
  });
  // With no game at all the result is null and not an empty summary; the section relies on that to
  // draw nothing.
  expect(playingOf([doing("Mail", UNSPECIFIED)])).toBeNull();
});
