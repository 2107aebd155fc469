/*
 * Checks the menu of a chat by its labels and by what its entries do to a test client, the stores
 * and the navigation. A new client with two users is made before each test; the test adds chats,
 * and the helpers build the menu, find an entry by its path of labels and select it. The client
 * atom and the navigation state outlive a test, so both are reset afterwards.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  ChatKind,
  type ChatSchema,
  ChatUserSettingsSchema,
  FolderSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { ReadStateSchema, TimelineSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { MUTE_FOREVER } from "@/client/zones/chats-zone";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { navigationState, startOfNavigation } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { chatMenu } from "./chat-menu";

const [anna, bot] = [makeUser({ displayName: "Anna" }), makeUser({ kind: UserKind.BOT })];
const confirm = vi.fn(async (_question: object) => true);
/**
 * A timer fires after the promise callbacks that are already waiting, so a confirmed entry has got
 * as far as its request by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

let client: TestClient;
beforeEach(() => {
  client = new TestClient();
  for (const user of [anna, bot]) client.stores.users.setKey(idOf(user), user);
});
afterEach(() => {
  clientAtom.set(null);
  navigationState.set(startOfNavigation);
});

const self = () => uuidFromString(client.selfId);
const itemsOf = (chatId: string) => chatMenu(chatId, confirm)?.items ?? [];
/**
 * Separators have no label and appear as "-", which lets one string check the groups as well as
 * the order.
 */
const labelOf = (item: ActionMenuItem) => ("label" in item ? item.label : "-");
const labels = (items: readonly ActionMenuItem[]) => items.map(labelOf).join(", ");

/**
 * Goes down one label per call: "Folder", "💼 Work" first finds the group, then looks for the rest
 * among its items. A missing label throws with the labels that were there, so a wrong path is easy
 * to see.
 */
function entry(items: readonly ActionMenuItem[], ...path: readonly string[]): ActionMenuItem {
  const found = items.find((item) => labelOf(item) === path[0]);
  if (!found) throw new Error(`no ${path[0]} in ${labels(items)}`);
  const rest = path.slice(1);
  return rest.length > 0 && found.kind === "group" ? entry(found.items, ...rest) : found;
}
/**
 * The menu is built anew for each choice and so shows the stores as they are at that moment.
 */
async function choose(chatId: string, ...path: readonly string[]): Promise<void> {
  const item = entry(itemsOf(chatId), ...path);
  if ("onSelect" in item) item.onSelect();
  await settle();
}

// The person and the bot stand on opposite sides, A and B, of their direct chats, so both places
// of the user's own id are tried.
test.each<[string, () => MessageInitShape<typeof ChatSchema>, string]>([
  ["saved messages", () => ({ kind: ChatKind.SAVED }), "Pin"],
  [
    "a person",
    () => ({ kind: ChatKind.DIRECT, dmUserAId: self(), dmUserBId: anna.id }),
    "Pin, Mute, Archive, Add to contacts, Folder, -, Block user",
  ],
  [
    "a bot",
    () => ({ kind: ChatKind.DIRECT, dmUserAId: bot.id, dmUserBId: self() }),
    "Pin, Mute, Archive, Folder",
  ],
  ["a group of others", () => ({ ownerUserId: anna.id }), "Pin, Mute, Archive, Folder, -, Leave"],
  ["one's own group", () => ({ ownerUserId: self() }), "Pin, Mute, Archive, Folder, -, Delete"],
])("the menu of %s", (_, fields, expected) => {
  expect(labels(itemsOf(client.addChat(fields())))).toBe(expected);
});

test("a muted, pinned chat with unread messages offers the way back", () => {
  const chatId = client.addChat({ ownerUserId: anna.id });
  const timelineId = uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "";
  // Pinned at zero is still pinned, because the menu compares with null; a check for truth would
  // show "Pin" here.
  const settings = { pinnedAtMs: 0n, isArchived: true, mutedUntilMs: MUTE_FOREVER };
  client.stores.chatSettings.setKey(chatId, create(ChatUserSettingsSchema, settings));
  client.stores.readStates.setKey(timelineId, create(ReadStateSchema, { unreadCount: 2 }));
  expect(labels(itemsOf(chatId))).toBe("Unpin, Mark as read, Unmute, Unarchive, Folder, -, Leave");
});

test("a mark on a forum reads all that its count stands for", async () => {
  const forumId = client.addChat({ kind: ChatKind.FORUM });
  const topicId = client.addChat({
    kind: ChatKind.TOPIC,
    parentChatId: uuidFromString(forumId),
  });
  const timelines = [forumId, topicId].map(
    (chatId) => uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "",
  );
  // The forum gets last message 5 and no unread ones, the topic last message 6 and one unread. So
  // only the topic's timeline is to be marked, up to 6.
  for (const [index, timelineId] of timelines.entries()) {
    const timeline = create(TimelineSchema, { lastMsgId: BigInt(index + 5) });
    client.stores.timelines.setKey(timelineId, timeline);
    client.stores.readStates.setKey(timelineId, create(ReadStateSchema, { unreadCount: index }));
  }
  await choose(forumId, "Mark as read");
  expect(client.timeline.markRead.mock.calls).toEqual([[timelines[1], 6n]]);
});

test("a chat goes to the end of a folder, whose other fields stay", async () => {
  const [chatId, other] = [client.addChat(), randomUuid()];
  const folder = { title: "Work", emoji: "💼", ord: 3 };
  const put = (ids: string[]) =>
    client.stores.folders.setKey(
      "work",
      create(FolderSchema, { ...folder, chatIds: ids.map(uuidFromString) }),
    );
  put([other]);
  // The chat isn't in the folder yet, so it is added after `other`. The next `put` places it
  // first, and choosing the same entry then takes it out and leaves `other`.
  await choose(chatId, "Folder", "💼 Work");
  put([chatId, other]);
  await choose(chatId, "Folder", "💼 Work");
  const written = { ...folder, folderId: "work" };
  expect(client.chats.upsertFolder.mock.calls).toEqual([
    [{ ...written, chatIds: [other, chatId] }],
    [{ ...written, chatIds: [other] }],
  ]);
});

test("two chats that are put into a folder one right after the other are both in it", async () => {
  const chatIds = [client.addChat(), client.addChat()];
  client.stores.folders.setKey("work", create(FolderSchema, { title: "Work" }));
  // The write reaches the store only after a pause. The second choice is thus made while the
  // folder still looks empty, and a list computed from that state would lose the first chat.
  client.chats.upsertFolder.mockImplementation(async ({ title, chatIds }) => {
    await settle();
    const folder = create(FolderSchema, { title, chatIds: chatIds.map(uuidFromString) });
    client.stores.folders.setKey("work", folder);
    return "work";
  });
  for (const chatId of chatIds) {
    // `choose` would wait between the two and the overlap would be gone, so the entries are
    // selected directly.
    const item = entry(itemsOf(chatId), "Folder", "Work");
    if ("onSelect" in item) item.onSelect();
  }
  const inFolder = () => client.stores.folders.get("work")?.chatIds.map(uuidToString);
  await vi.waitFor(() => expect(inFolder()).toEqual(chatIds));
});

test("a chat that the user leaves closes at once, and stays open when they don't", async () => {
  const forumId = client.addChat({ kind: ChatKind.FORUM });
  const topic = { kind: ChatKind.TOPIC, parentChatId: uuidFromString(forumId) };
  // The open chat is a topic of the forum, so leaving the parent has to close it too.
  selectChat(client.addChat(topic));
  // Holds for the next question alone; later ones get the usual yes.
  confirm.mockResolvedValueOnce(false);
  await choose(forumId, "Leave");
  expect(client.chats.leave).not.toHaveBeenCalled();
  expect(navigationState.get().selectedChatId).not.toBeNull();
  const open = { ...navigationState.get() };
  // A refused request has to bring back the navigation kept in `open`.
  client.chats.leave.mockRejectedValueOnce(new Error("refused"));
  await choose(forumId, "Leave");
  await vi.waitFor(() => expect(navigationState.get()).toMatchObject(open));
  // A promise that doesn't settle shows that the chat closes without waiting for the answer.
  client.chats.leave.mockImplementation(() => new Promise(() => {}));
  await choose(forumId, "Leave");
  expect(navigationState.get().selectedChatId).toBeNull();
});
