/*
 * Drives applyAppLocation against a test client and then reads the screen back as an address, so
 * applying and reading are checked against each other. The navigation stores are module state that
 * the tests share; each test gets a new client and begins with openHub. Importing shell-dialogs
 * registers the dialogs: without them, parameters such as `settings` or `new` would be neither
 * applied nor read back.
 */
import { create } from "@bufbuild/protobuf";
import { CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { SyncPhase } from "@/wire/phases";
import { jumpRequest } from "../navigation/jump-request";
import { openInfoPanel, rightPanel } from "../navigation/right-panel";
import { openHub, selectChat } from "../navigation/select-chat";
import { makeChat, makeUser, TestClient } from "../testing/test-client";
import { registerAddressDialog } from "./address-dialogs";
import { serializeAppLocation } from "./app-location";
import { applyAppLocation } from "./apply-location";
import { readAppLocation } from "./read-location";
import "./shell-dialogs";

let client: TestClient;
beforeEach(async () => {
  client = new TestClient();
  openHub();
});

const shown = () => serializeAppLocation(readAppLocation());

test("every address shows what it says, and is what the screen then says of itself", async () => {
  const callId = randomUuid();
  const chatId = client.addChat({ callId: uuidFromString(callId) });
  const timelineId = uuidFromString(randomUuid());
  // The address with `panel=call` needs this row: openCallChat opens no panel as long as the
  // chat's call has no timeline id.
  client.world.tables.calls.setKey(callId, create(CallRoomSchema, { timelineId }));
  const person = makeUser({ handle: "boris_k" });
  client.give("boris_k", { case: "user", value: person });
  client.give("hikes", { case: "chat", value: makeChat({ handle: "hikes" }) });
  const places = [
    "/app",
    "/chats",
    "/@boris_k",
    `/chat/${chatId}?forum=f&panel=info&tab=files&settings=privacy`,
    `/chat/${chatId}?thread=7`,
    "/@hikes",
    `/chat/${chatId}?panel=call&edit=${chatId}&new=forum`,
    `/chat/${chatId}?panel=pinned`,
    `/chat/${chatId}?panel=scheduled&profile=${uuidToString(person.id)}&join=Ab_9`,
    "/@boris_k",
    `/chat/${chatId}`,
    "/app?settings",
  ];
  // There and back again, 24 rounds for 12 places: an address is reached from different
  // neighbours, and the last one is applied twice in a row, which must change nothing.
  for (const place of [...places, ...places.toReversed()]) {
    await applyAppLocation(place);
    expect(shown()).toBe(place);
  }
});

test("what nobody can open is left out", async () => {
  await applyAppLocation("/app?new=castle&join=a.b&profile=nobody");
  expect(shown()).toBe("/app");
  // An address that can't be parsed becomes the bare first page, so its `settings` is dropped as
  // well.
  await applyAppLocation("/somewhere/else?settings");
  expect(shown()).toBe("/app");
  // "%E0" is the beginning of a UTF-8 sequence that never ends. Decoding it throws, and the async
  // function turns that into a rejection, which the router sync swallows.
  await expect(applyAppLocation("/chat/%E0")).rejects.toThrow();
});

test("a handle in other letters doesn't ask for who is already there", async () => {
  client.give("boris_k", { case: "user", value: makeUser({ handle: "boris_k" }) });
  await applyAppLocation("/@boris_k");
  await applyAppLocation("/@Boris_K");
  expect(client.users.resolveHandle).toHaveBeenCalledTimes(1);
});

test("who opens something while a link is looked up stays there", async () => {
  const boris = makeUser({ handle: "boris_k" });
  client.give("boris_k", { case: "user", value: boris });
  const chatId = client.addChat();
  // Both lookups are under way before the chat is selected. The second outdates the first by its
  // search number, and the selection changes the place that both have noted, so neither may open
  // anything.
  const links = ["/@boris_k", "/@boris_k"].map(applyAppLocation);
  selectChat(chatId);
  await Promise.all(links);
  expect(shown()).toBe(`/chat/${chatId}`);
});

test("a link opened without a line leads on once there is one", async () => {
  await applyAppLocation("/@boris_k");
  expect(shown()).toBe("/app");
  client.give("boris_k", { case: "user", value: makeUser({ handle: "boris_k" }) });
  const { connection } = client.world;
  // The first lookup found nothing while the connection wasn't live, so it left a listener instead
  // of an error. This change wakes it, and the handle is looked up again.
  connection.set({ ...connection.get(), sync: SyncPhase.Live });
  await vi.waitFor(() => expect(shown()).toBe("/@boris_k"));
});

test("a panel that a dialog of the address opens in its place stays", async () => {
  const chatId = client.addChat();
  const address = `/chat/${chatId}?gone=1`;
  registerAddressDialog({
    key: "gone",
    state: rightPanel,
    // Null differs from the wanted "1", so apply runs. It also keeps the dialog, which stays
    // registered, out of the addresses of later tests.
    read: () => null,
    apply: () => openInfoPanel(chatId, "events"),
    close() {},
  });
  await applyAppLocation(address);
  expect(rightPanel.get()).toMatchObject({ chatId, tab: "events" });
});

test("a link to a message leads past the panel to the message", async () => {
  const chatId = client.addChat({ kind: ChatKind.GROUP });
  const timelineId = uuidToString(client.stores.chats.get(chatId)?.timelineId) ?? "";
  await applyAppLocation(`/chat/${chatId}?msg=12`);
  expect(jumpRequest.get()).toMatchObject({ msgId: 12n, timelineId });
  // The message is a request to jump, not a state of the screen, so it is missing from the address
  // read back.
  expect([shown(), rightPanel.get()]).toEqual([`/chat/${chatId}`, null]);
});
