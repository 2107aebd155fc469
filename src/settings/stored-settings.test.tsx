// @vitest-environment happy-dom
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { UserSettingsSchema } from "@proto/ulmera/v1/domain/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test } from "vitest";
import { clientAtom } from "@/client/current-client";
import { TestClient } from "@/shell/testing/test-client";
import { HotkeysSection } from "./hotkeys/HotkeysSection";
import { NotificationSettingsSection } from "./notifications/NotificationSettingsSection";

let client: TestClient;
beforeEach(() => {
  client = new TestClient();
});
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  localStorage.clear();
});

/**
 * Plays the arrival of settings from the service, inside act so that the screen is redrawn before
 * the test goes on.
 */
const store = (fields: MessageInitShape<typeof UserSettingsSchema>) =>
  act(async () => client.world.settings.set(create(UserSettingsSchema, fields)));
/**
 * The app's own settings travel as JSON in bytes, so they are decoded here to be compared by
 * content.
 */
const blobOf = (app: Uint8Array | undefined) => JSON.parse(new TextDecoder().decode(app));
const encode = (blob: object) => new TextEncoder().encode(JSON.stringify(blob));
const keysOf = (action: string) =>
  screen.getByRole<HTMLInputElement>("textbox", { name: `Shortcut for ${action}` });

/**
 * Focus starts the recording and the key press that follows is what gets recorded.
 */
async function record(action: string, press: object) {
  fireEvent.focus(keysOf(action));
  await act(async () => {
    fireEvent.keyDown(keysOf(action), press);
    // What follows from a change is drawn after the turn that brought it.
    await new Promise((resolve) => setTimeout(resolve, 5));
  });
}

test("hotkeys wait for what is stored, and keep what others store beside them", async () => {
  render(<HotkeysSection />);
  expect(keysOf("Search").disabled).toBe(true);
  // Only "chat.prev" is malformed, as 5 is no shortcut, and it is gone from what is saved below.
  // The folders and the unknown field "later" must survive the save untouched.
  const stored = {
    hotkeys: { "chat.next": "Alt+J", "chat.prev": 5 },
    ui: { folders: {} },
    later: 1,
  };
  await store({ app: encode(stored) });
  expect(keysOf("Next chat").value).toBe("Alt+J");

  // A modifier alone isn't a shortcut yet, so the field goes on waiting and nothing is saved.
  await record("Search", { key: "Shift", shiftKey: true });
  expect(keysOf("Search").value).toBe("Press keys…");
  expect(client.users.updateSettings).not.toHaveBeenCalled();
  // The key gives a Cyrillic letter, but the code names the physical key. The shortcut is built
  // from the code, hence "Ctrl+Alt+K", which works whatever the keyboard layout.
  await record("Search", { key: "л", code: "KeyK", altKey: true, ctrlKey: true });
  expect(blobOf(client.users.updateSettings.mock.lastCall?.[0].app)).toEqual({
    ...stored,
    hotkeys: { "chat.next": "Alt+J", "app.search": "Ctrl+Alt+K" },
  });
  expect(keysOf("Search").value).toBe("Ctrl+Alt+K");

  client.users.updateSettings.mockRejectedValueOnce(new Error("offline"));
  await act(async () => fireEvent.click(screen.getByRole("button", { name: /Reset all/ })));
  expect(screen.getByRole("alert").textContent).toMatch(/Could not save hotkeys/);
});

test("hotkeys of one device leave the others alone until they are shared", async () => {
  await store({ app: encode({ hotkeys: { "chat.next": "Alt+J" } }) });
  render(<HotkeysSection />);
  const share = () =>
    act(async () => fireEvent.click(screen.getByRole("switch", { name: /Sync across/ })));
  // Syncing is on at first, so this switches it off, and the F5 recorded next stays on the device.
  // The second call switches it on again and sends the device's hotkeys, where F5 replaces the
  // stored Alt+J.
  await share();
  await record("Next chat", { key: "F5", code: "F5" });
  expect(keysOf("Next chat").value).toBe("F5");
  expect(client.users.updateSettings).not.toHaveBeenCalled();
  await share();
  expect(blobOf(client.users.updateSettings.mock.lastCall?.[0].app)).toEqual({
    hotkeys: { "chat.next": "F5" },
  });
});

test("two kinds of mail switched at once are both kept", async () => {
  const { MENTION, INVITE, MISSED_CALL } = NotificationKind;
  render(<NotificationSettingsSection />);
  const toggle = (name: string) => fireEvent.click(screen.getByRole("switch", { name }));
  // Before the settings arrive there is no list to change. Saving now would replace kinds that are
  // stored but not yet known, so the press must do nothing.
  toggle("Mentions");
  expect(client.users.updateSettings).not.toHaveBeenCalled();
  await store({ notifyEmailKinds: [MENTION, INVITE] });
  // Both presses come before the screen is drawn again, so the second has to build on the result
  // of the first. Working from the list last drawn, it would send INVITE alone and lose
  // MISSED_CALL.
  await act(async () => {
    toggle("Missed calls");
    toggle("Mentions");
  });
  expect(client.users.updateSettings.mock.calls).toEqual([
    [{ notifyEmailKinds: [MENTION, INVITE, MISSED_CALL] }],
    [{ notifyEmailKinds: [INVITE, MISSED_CALL] }],
  ]);
});
