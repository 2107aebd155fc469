/*
 * Drives the settings blob against a fake service whose saves stay open until a test answers or
 * refuses them. Each save lands in `saves` with its decoded content, so a test can change the
 * stored settings while a request is under way. `settle` lets waiting promises run between the
 * steps.
 */
import { create } from "@bufbuild/protobuf";
import { UserSettingsSchema } from "@proto/ulmera/v1/domain/user_pb";
import { beforeEach, expect, test } from "vitest";
import { TestClient } from "@/shell/testing/test-client";
import { settingsBlob, updateSettingsBlob } from "./settings-blob";

/**
 * A timer fires only after the promise callbacks already queued, so a change has gone as far as it
 * can by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));
const encode = (app: unknown) => new TextEncoder().encode(JSON.stringify(app));
const settingsWith = (app: unknown) => create(UserSettingsSchema, { app: encode(app) });

let client: TestClient;
/** What was sent, and how the service answers it. */
let saves: { app: unknown; answer: () => Promise<void>; refuse: () => Promise<void> }[];

beforeEach(() => {
  client = new TestClient();
  saves = [];
  client.users.updateSettings.mockImplementation(
    ({ app }) =>
      new Promise<void>((resolve, reject) => {
        const sent: unknown = JSON.parse(new TextDecoder().decode(app));
        // Waits after the outcome too, so the next save in the queue has been sent when the test
        // goes on.
        const end = (run: () => void) => async () => {
          run();
          await settle();
        };
        saves.push({
          app: sent,
          answer: end(() => {
            // The new settings arrive before the answer does, so the change is dropped once its
            // request ends, not by the listener.
            client.stores.settings.set(settingsWith(sent));
            resolve();
          }),
          refuse: end(() => reject(new Error("no line"))),
        });
      }),
  );
});

const put = (name: string, value: unknown) =>
  updateSettingsBlob((blob) => ({ ...blob, [name]: value }));

test("changes wait until it is known what is stored, and then for each other", async () => {
  const first = put("a", 1);
  await settle();
  // Settings are still null: nothing is sent, yet the change already shows.
  expect([saves.length, settingsBlob.get()]).toEqual([0, { a: 1 }]);
  client.stores.settings.set(settingsWith({ hotkeys: { x: "y" } }));
  await settle();
  const second = put("b", 2);
  await settle();
  expect(saves.map(({ app }) => app)).toEqual([{ hotkeys: { x: "y" }, a: 1 }]);
  // What another device stored meanwhile takes nothing back that is on its way.
  client.stores.settings.set(settingsWith({ other: true }));
  // Both changes are replayed on top of the new settings, since neither has been answered.
  expect(settingsBlob.get()).toEqual({ other: true, a: 1, b: 2 });
  await saves[0]?.answer();
  // The first answer stored exactly what was sent, which is why `other` is gone here.
  expect(saves[1]?.app).toEqual({ hotkeys: { x: "y" }, a: 1, b: 2 });
  await saves[1]?.answer();
  await Promise.all([first, second]);
  // Were the first change still kept, it would turn this 3 back into 1.
  client.stores.settings.set(settingsWith({ a: 3 }));
  expect(settingsBlob.get()).toEqual({ a: 3 });
});

test("what couldn't be saved is seen until the service sends other settings", async () => {
  // An array counts as an empty blob, but the settings are known, so the save needn't wait.
  client.stores.settings.set(settingsWith(["no", "object"]));
  // The expectation is attached before the refusal, so the rejection never goes unhandled.
  const save = expect(put("a", 1)).rejects.toThrow("no line");
  await settle();
  await saves[0]?.refuse();
  await save;
  expect(settingsBlob.get()).toEqual({ a: 1 });
  client.stores.settings.set(settingsWith({}));
  expect(settingsBlob.get()).toEqual({});
});
