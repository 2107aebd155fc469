/*
 * Follows the folder tabs from the tables to their titles and counters, then hides the archive and
 * checks both the tabs and the settings blob that is sent to be saved.
 */
import { create } from "@bufbuild/protobuf";
import { ChatUserSettingsSchema, FolderSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { ReadStateSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserSettingsSchema } from "@proto/ulmera/v1/domain/user_pb";
import { expect, test } from "vitest";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { folderUiPrefs, setArchiveHidden } from "./folder-prefs";
import { folderTabs } from "./folder-tabs";

test("folders stand in their order and count their archived chats; what is hidden is gone", async () => {
  const client = new TestClient();
  const { asClient, stores, users } = client;
  const add = (unreadCount: number, isArchived = false) => {
    const chatId = client.addChat();
    const timelineId = uuidToString(stores.chats.get(chatId)?.timelineId) ?? "";
    stores.readStates.setKey(timelineId, create(ReadStateSchema, { unreadCount }));
    stores.chatSettings.setKey(chatId, create(ChatUserSettingsSchema, { isArchived }));
    return uuidFromString(chatId);
  };
  const [listed, archived] = [add(2), add(3, true)];
  const folders = [
    { title: "Last", ord: 5, chatIds: [listed] },
    { title: "First", ord: 0, chatIds: [listed, archived] },
  ];
  // Stored with "Last" ahead of "First", so that only `ord` can bring them into the expected
  // order.
  for (const folder of folders) stores.folders.setKey(folder.title, create(FolderSchema, folder));
  const tabs = () =>
    folderTabs(asClient())
      .get()
      .map(({ title, unreadCount }) => `${title} ${unreadCount}`);
  // "First" counts 2 + 3 with its archived chat, while all chats count only the 2. There is no
  // contacts tab, because no chat is with a contact.
  expect(tabs()).toEqual(["All Chats 2", "First 5", "Last 2", "Archive 3"]);

  const encode = (blob: object) => new TextEncoder().encode(JSON.stringify(blob));
  // `folders` is a string here and no record, so the preferences fall back to their defaults.
  // `sections` has to go when saving; `hotkeys` and `more` must survive.
  const app = encode({ hotkeys: { x: "J" }, ui: { sections: [1], more: 1, folders: "left" } });
  stores.settings.set(create(UserSettingsSchema, { app }));
  setArchiveHidden(true);
  expect(tabs()).toEqual(["All Chats 2", "First 5", "Last 2"]);
  expect(folderUiPrefs.get().layout).toBe("top");
  // `setArchiveHidden` returns without waiting for the save, so the test lets pending work run
  // before it looks at the call.
  await new Promise((resolve) => setTimeout(resolve));
  const saved = JSON.parse(new TextDecoder().decode(users.updateSettings.mock.calls[0]?.[0].app));
  expect(saved).toEqual({
    hotkeys: { x: "J" },
    ui: { more: 1, folders: { archiveHidden: true, contactsHidden: false, layout: "top" } },
  });
});
