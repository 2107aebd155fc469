// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { CallGrant, CallParticipantSchema, CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import { InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { act, cleanup, fireEvent, render, renderHook, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useCallCapabilities } from "@/derived/calls/capabilities";
import { appConfig } from "@/lib/app-config";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { CallRoomSettings } from "./CallRoomSettings";
import { ShareCallPopover } from "./ShareCallPopover";

const callId = randomUuid();
let client: TestClient;
beforeEach(() => {
  // A new client for each test keeps stored calls and mocked answers apart. The helpers below read
  // this variable when they are called, so they reach the current one.
  client = new TestClient();
  vi.spyOn(appConfig.web, "baseUrl", "get").mockReturnValue("https://ulmera.test");
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const storeCall = (guestsAllowed: boolean) =>
  client.stores.calls.setKey(callId, create(CallRoomSchema, { guestsAllowed }));
/**
 * Only the start of the accessible name has to match, so text after the label does not matter.
 */
const toggle = (name: string) => screen.getByRole("switch", { name: new RegExp(`^${name}`) });
const isOn = (name: string) => toggle(name).getAttribute("aria-checked") === "true";
/**
 * The async act also lets promise callbacks and the state updates they cause settle before the
 * test goes on.
 */
const press = (element: Element) => act(async () => fireEvent.click(element));

test("the link in view gives what the switches say, whichever answer comes last", async () => {
  // Holds one resolver for each request, in order of the calls: 0 for the first link, 1 after the
  // sounds switch, 2 after the hand switch.
  const answers: ((secret: string) => void)[] = [];
  client.invites.createCallLink.mockImplementation(
    () =>
      new Promise((resolve) => {
        answers.push((secret) =>
          resolve(create(InviteSchema, { kind: { case: "callLink", value: { secret } } })),
        );
      }),
  );
  storeCall(false);
  render(<ShareCallPopover chatId="chat" callId={callId} />, { wrapper: TooltipProvider });
  await press(screen.getByRole("button"));
  // The popover is open, but guests are not allowed yet, so GuestLink is not mounted and nothing
  // was requested.
  expect(answers).toHaveLength(0);
  // Allowing guests mounts GuestLink, which sends request 0 by itself.
  await act(async () => storeCall(true));
  await press(toggle("Guests can play sounds"));
  await press(toggle("Guests can raise a hand"));
  // The newest request is answered first. Its number 3 equals the counter in useCallLink, so "c"
  // is shown; "b" then arrives with number 2 and is dropped.
  await act(async () => answers[2]?.("c"));
  await act(async () => answers[1]?.("b"));
  expect(screen.getByRole("textbox")).toHaveProperty("value", "https://ulmera.test/call/c");
  const { USE_SOUNDS, SEND_REACTIONS, RAISE_HAND } = CallGrant;
  // Rights start with sounds off and the other two on. The first press adds sounds, the second
  // removes the hand, and grantsOf keeps the order of the list.
  expect(
    client.invites.createCallLink.mock.calls.map(([, options]) => options?.extraGuestGrants),
  ).toEqual([
    [SEND_REACTIONS, RAISE_HAND],
    [USE_SOUNDS, SEND_REACTIONS, RAISE_HAND],
    [USE_SOUNDS, SEND_REACTIONS],
  ]);
});

test("a refused room setting goes back, but not below a newer wish", async () => {
  storeCall(false);
  render(<CallRoomSettings callId={callId} />);
  const name = "Guest access";
  let refuse = (_: Error) => {};
  client.calls.updateCall.mockReturnValueOnce(
    new Promise((_, reject) => {
      refuse = reject;
    }),
  );
  await press(toggle(name));
  expect(isOn(name)).toBe(true);
  // CallRoomSettings catches the rejection, so onToggle still resolves. The row then drops its
  // wish and shows the stored false again.
  await act(async () => refuse(new Error("line lost")));
  expect(isOn(name)).toBe(false);

  const answers: (() => void)[] = [];
  client.calls.updateCall.mockImplementation(
    () => new Promise<void>((resolve) => answers.push(resolve)),
  );
  // The two presses wish for true, then false. They are toggles 2 and 3 of this row, as the
  // refused one was the first.
  await press(toggle(name));
  await press(toggle(name));
  // The store now says true, and the answer to toggle 2 arrives while 3 is the newest. The wish
  // for false therefore stays and covers the stored value.
  await act(async () => {
    storeCall(true);
    answers[0]?.();
  });
  expect(isOn(name)).toBe(false);
});

test("only people in the call can do something there, whatever the chat allows", () => {
  const chatId = client.addChat({ ownerUserId: uuidFromString(client.selfId) });
  const able = (ofChat: string | null) => {
    const { result } = renderHook(() => useCallCapabilities(callId, ofChat));
    return Object.entries(result.current).flatMap(([name, can]) => (can ? name : []));
  };
  // Owning the chat gives nothing as long as no participant entry for the user is stored.
  expect(able(chatId)).toEqual([]);
  const userId = uuidFromString(client.selfId);
  const grants = [CallGrant.SPEAK, CallGrant.RAISE_HAND];
  client.stores.callParticipants.setKey(callId, [
    create(CallParticipantSchema, { userId, grants }),
  ]);
  // Without a chat only the participant's grants count; with the owned chat the three further
  // abilities come on top.
  expect(able(null)).toEqual(["canSpeak", "canRaiseHand"]);
  expect(able(chatId)).toEqual([
    "canSpeak",
    "canRaiseHand",
    "canModerate",
    "canRoomSettings",
    "canShareCall",
  ]);
});
