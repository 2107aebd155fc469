// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ReadStateSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { Window as HappyWindow } from "happy-dom";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setCallSession } from "@/derived/calls/call-session";
import type { CallCapabilities } from "@/derived/calls/capabilities";
import { mirrorLocalMediaState, sentBy } from "@/media/local-media";
import { mediaRoomStore } from "@/media/media-room";
import { MadeUpRoom } from "@/media/testing/made-up-room";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { makeCallSession, TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { CallControlBar } from "./CallControlBar";

/**
 * Somebody who may do nothing. `bar` lays a test's caps over this, so a bar drawn without caps has
 * all nine off.
 */
const nothing: CallCapabilities = {
  canSpeak: false,
  canVideo: false,
  canShareScreen: false,
  canUseSounds: false,
  canReact: false,
  canRaiseHand: false,
  canModerate: false,
  canRoomSettings: false,
  canShareCall: false,
};

let room: MadeUpRoom;
/**
 * The stubbed enumerateDevices reads this variable each time it is called, so a test can assign
 * another list midway and the next lookup finds it.
 */
let devices: Partial<MediaDeviceInfo>[] = [];

beforeEach(() => {
  (window as unknown as HappyWindow).happyDOM.setViewport({ width: 1200 });
  room = new MadeUpRoom({ identity: "anna", name: "Anna" });
  // The listener is in place before the microphone is sent, so an event from that send reaches the
  // mirrored state too.
  room.listen(() => mirrorLocalMediaState(sentBy(room.local)));
  room.local.send("microphone");
  mediaRoomStore.set(room);
  devices = [{ kind: "audioinput", deviceId: "", label: "" }];
  const enumerateDevices = async () => devices;
  vi.stubGlobal("navigator", { ...navigator, mediaDevices: { enumerateDevices } });
});
afterEach(() => {
  // Unmounted first, so that effects ending with the components still find the stubbed navigator.
  cleanup();
  vi.unstubAllGlobals();
});

type Props = Partial<Parameters<typeof CallControlBar>[0]>;
const bar = ({ caps, ...props }: Props = {}) => (
  <TooltipProvider>
    <CallControlBar caps={{ ...nothing, ...caps }} {...props} />
  </TooltipProvider>
);
const show = (props?: Props) => act(async () => render(bar(props)));
/**
 * The names come in document order, so the lists compared with them fix the order of the controls
 * too.
 */
const names = () => screen.getAllByRole("button").map((one) => one.getAttribute("aria-label"));
const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });
const press = (name: string) => act(async () => fireEvent.click(button(name)));

// The whole list is compared, so a control too many fails like a missing one. The speaker gets six
// names and no "Camera", because canVideo stays false.
test.each<[string, Props, string[]]>([
  ["somebody who isn't in the roster yet", {}, ["Layout", "Leave call"]],
  [
    "a listener with a chat",
    { onToggleChat() {}, onMinimize() {} },
    ["Call chat", "Layout", "Leave call", "Minimise call"],
  ],
  [
    "a speaker without a camera",
    { caps: { ...nothing, canSpeak: true, canRaiseHand: true, canReact: true } },
    ["Mute", "Microphone", "Send a reaction", "Raise or lower your hand", "Layout", "Leave call"],
  ],
])("%s gets only the controls that work", async (_, props, expected) => {
  await show(props);
  expect(names()).toEqual(expected);
});

test("another microphone is spoken into at once, also by who was muted", async () => {
  // Muted before the bar is drawn, which is why the first button to press is "Unmute".
  await act(async () => room.local.setMicrophoneEnabled(false));
  await show({ caps: { ...nothing, canSpeak: true } });
  // The browser names no device before one runs.
  devices = [{ kind: "audioinput", deviceId: "headset", label: "Headset" }];
  // The first press turns a microphone on, after which the headset can be listed by name. The
  // second mutes again, so that the headset is chosen by somebody muted.
  await press("Unmute");
  await press("Mute");
  await act(async () => fireEvent.keyDown(button("Microphone"), { key: "Enter" }));
  await act(async () => fireEvent.click(screen.getByRole("menuitemradio", { name: "Headset" })));
  // One choice does two things: the headset becomes the active input, and the button reads "Mute"
  // again without having been pressed.
  expect(room.activeDevice("audioinput")).toBe("headset");
  expect(button("Mute")).toBeTruthy();
});

test("while a device is switched only devices wait", async () => {
  // Does nothing until the mock below is called; then it becomes the function that rejects the
  // pending switch, so the test decides how long the camera takes.
  let finish = () => {};
  const switching = vi.spyOn(room.local, "setCameraEnabled").mockImplementation(
    () =>
      new Promise((_, reject) => {
        finish = () => reject(new Error("no camera"));
      }),
  );
  await show({ caps: { ...nothing, canSpeak: true, canVideo: true, canRaiseHand: true } });
  const waiting = () => ["Mute", "Microphone", "Camera"].map((name) => button(name).disabled);
  // Both clicks happen inside one act, before the buttons are drawn as disabled. The second must
  // therefore be stopped by something other than the disabled attribute, the case that the ref in
  // useBusyMark covers.
  await act(async () => {
    button("Camera").click();
    button("Camera").click();
  });
  expect(switching).toHaveBeenCalledTimes(1);
  expect(waiting()).toEqual([true, true, true]);
  expect([button("Raise or lower your hand").disabled, button("Leave call").disabled]).toEqual([
    false,
    false,
  ]);
  // A switch that fails has to free the buttons just as one that works.
  await act(async () => finish());
  expect(waiting()).toEqual([false, false, false]);
});

test("the chat says how much of it is unread, until it is open", async () => {
  const { stores } = new TestClient();
  const [callId, timelineId] = [randomUuid(), randomUuid()];
  const call = create(CallRoomSchema, { timelineId: uuidFromString(timelineId) });
  // The count is found in two steps, from the call's id to its timeline and from there to the read
  // state, so both stores need an entry.
  stores.calls.setKey(callId, call);
  stores.readStates.setKey(timelineId, create(ReadStateSchema, { unreadCount: 120 }));
  setCallSession(makeCallSession({ callId }));
  const props = { onToggleChat() {} };
  await show(props);
  expect(button("Call chat").textContent).toBe("99+");
  // With the first bar still mounted two buttons would be called "Call chat", and getByRole throws
  // on more than one.
  cleanup();
  await show({ ...props, isChatOpen: true });
  expect(button("Call chat").textContent).toBe("");
});
