/*
 * Checks which connection state leads to which message, and when a StatusDraft saves what it was
 * given. The drafts run on fake timers, and the mocked `users` of a fresh TestClient records what
 * reaches the server side.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TestClient } from "@/shell/testing/test-client";
import { StatusDraft } from "@/widgets/custom-status/status-draft";
import { DialPhase, SyncPhase } from "@/wire/phases";
import { connectionKind } from "./connection-status";

const { Connected, Dialing, Idle, Waiting } = DialPhase;

test.each([
  ["connected", SyncPhase.Live, Connected, true],
  ["connected", SyncPhase.Live, Connected, false],
  ["syncing", SyncPhase.Bootstrapping, Connected, true],
  ["reconnectIn", SyncPhase.Reconnecting, Waiting, true],
  ["waitingForNetwork", SyncPhase.Reconnecting, Waiting, false],
  ["waitingForNetwork", SyncPhase.Reconnecting, Dialing, true],
  ["connected", SyncPhase.Idle, Idle, true],
])("%s: sync is %s, the line is %s, online: %s", (kind, sync, reconnect, isOnline) => {
  // The retry time is set in each row, so Waiting while online gives "reconnectIn"; the same phase
  // offline waits for the network.
  expect(connectionKind({ sync, reconnect, nextRetryAtMs: 1 }, isOnline)).toBe(kind);
});

let users: TestClient["users"];
let editor: StatusDraft;
beforeEach(() => {
  vi.useFakeTimers();
  ({ users } = new TestClient());
  editor = new StatusDraft();
});
afterEach(() => void vi.useRealTimers());

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test("a status is saved once, when the user pauses", async () => {
  // Each change restarts the wait: 500 ms pass after each of the three, and nothing is saved yet.
  for (const text of ["L", "Lu", " Lunch "]) {
    editor.setText(text);
    await pass(500);
  }
  expect(users.setCustomStatus).not.toHaveBeenCalled();
  // Now 600 ms have passed since " Lunch ", which is saved trimmed. The blank text after it is
  // saved as an empty object.
  await pass(100);
  editor.setText("   ");
  await pass(600);
  expect(users.setCustomStatus.mock.calls).toEqual([[{ text: "Lunch" }], [{}]]);
});

test("an emoji chosen right after typing stays, with what was typed", async () => {
  editor.begin({ emoji: "🌒", text: "" });
  editor.setText("Lunch");
  await pass(300);
  editor.setEmoji("🍜");
  // The popover was opened again before anything was saved.
  editor.begin({ emoji: "🌒", text: "" });
  // The second begin must not replace unsaved edits with the old moon, and both edits go out in
  // one call.
  await pass(2000);
  expect(users.setCustomStatus.mock.calls).toEqual([[{ emoji: "🍜", text: "Lunch" }]]);
  expect(editor.draft.get()).toEqual({ emoji: "🍜", text: "Lunch" });
});
