/*
 * Runs headless clients against a test service over sockets, as several tabs of one user in one
 * process. openTab gives them the same locks, channel namespace and cache, so one becomes Master
 * and the others follow it. Many tests hold or fail a service method, change the Master while work
 * is open, and then compare the stores of the tabs with the service's own history and the calls it
 * counted. Opened tabs are gathered in one list, which is emptied before a test and stopped after
 * it.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { EphemeralEventSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { HistoryDirection, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { PendingState, TabRole } from "@/wire/phases";
import { Refusal } from "../../../service/core/refusals";
import { startTestService, type TestService, type TestUser } from "../../../service/testing";
import { openBackend } from "../cache/open-backend";
import { openOfflineCache } from "../cache/open-offline-cache";
import { cacheLayout } from "../cache/persisted-world";
import { Browser, TestTab } from "../sync/testing/test-tab";
import { FakeLocks } from "../tabs/testing/fake-locks";
import type { ClientNotice } from "../tasks/notices";
import { World } from "../world/world";
import { NewsZone } from "../zones/news-zone";
import { createHeadlessClient, type HeadlessClient } from "./headless-client";

const { Master, Slave } = TabRole;
const { sendMessage } = TimelineService.method;

let service: TestService;
let anna: TestUser;
let timelineId: string;
let locks: FakeLocks;
let tabs: Tab[];
beforeEach(async () => {
  coreLogger.setLevel(LogLevel.Off);
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const { timelineId: id } = (await service.as(anna).chat.createChat(group)).chat as Chat;
  timelineId = uuidToString(id) as string;
  locks = new FakeLocks();
  tabs = [];
});
afterEach(async () => {
  // The clients go before the service they are connected to. Many tests have stopped a tab
  // themselves by now, so stop must bear a second call.
  for (const { client } of tabs) await client.stop();
  await service.stop();
  coreLogger.setLevel(LogLevel.Warn);
});

type Tab = { client: HeadlessClient; notices: ClientNotice[]; events: unknown[] };

/**
 * A higher build lets a tab take the work from a running Master. With createChannel a test can cut
 * a tab off from some of what the others tell it.
 */
type TabOptions = { build?: number; createChannel?(name: string): BroadcastChannel };

async function openTab({ build = 1, createChannel }: TabOptions = {}): Promise<Tab> {
  const tabId = `tab ${tabs.length + 1}`;
  const notices: ClientNotice[] = [];
  const events: unknown[] = [];
  const client = createHeadlessClient({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => service.tokenOf(anna) },
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
    offlineCache: { selfId: anna.id, keys },
    multitab: {
      namespace: anna.id,
      createChannel,
      coordinator: { tabId, build, locks: locks.of(tabId) },
    },
    notify: (notice) => notices.push(notice),
    onEphemeral: ({ kind }) => events.push(kind.value),
  });
  const tab = { client, notices, events };
  // Listed before the start is awaited, so a test can write through a tab that is still starting,
  // and afterEach stops it even if the start fails.
  tabs.push(tab);
  await client.start();
  return tab;
}

const formatted = (text: string) => create(FormattedTextSchema, { text });
const say = ({ client }: Tab, text: string) =>
  client.timeline.send({ target: { timelineId }, text: formatted(text) });
/**
 * Messages without text fall out, as flatMap adds nothing for an empty array. The result is
 * undefined while the tab has no window for the timeline.
 */
const textsIn = ({ client }: Pick<Tab, "client">) =>
  client.stores.windows.get(timelineId)?.messages.flatMap(({ text }) => text?.text || []);
const rolesOf = (...of: Tab[]) => of.map(({ client }) => client.role);
const waitingIn = ({ client }: Tab) =>
  client.stores.pendingByTimeline(timelineId).map(({ request }) => request.text?.text);

const keys = { getRawKey: async () => new Uint8Array(32) };
/**
 * Opens the same store as the tabs do, found by the user's id, to look at the disk past the
 * running clients.
 */
const disk = () => openBackend(cacheLayout(anna.id));

/** Messages are stored a moment later, and then how far the streams were read. */
async function historyStored(): Promise<void> {
  const telemetry = new OperationTelemetry();
  await vi.waitFor(async () => {
    // A new World at each attempt holds just what the cache gave it, so a text found here was
    // really stored.
    const world = new World();
    await openOfflineCache({ world, userId: anna.id, keys, telemetry });
    const stored = world.tables.windows.get(timelineId)?.messages ?? [];
    expect(stored.some(({ text }) => text)).toBe(true);
  });
  // The check above sees the messages alone; this pause leaves time for the places that are stored
  // after them.
  await new Promise((resolve) => setTimeout(resolve, 100));
}

/** What the service has, in its order. */
async function arrived(): Promise<string[]> {
  const { messages } = await service.as(anna).timeline.getHistory({
    timelineId: uuidFromString(timelineId),
    direction: HistoryDirection.BEFORE,
    limit: 100,
  });
  return messages.flatMap(({ text }) => text?.text || []);
}

test("all tabs show and send the same over one stream", async () => {
  const first = await openTab();
  await first.client.timeline.open(timelineId);
  const [second, third] = [await openTab(), await openTab()];
  expect(rolesOf(first, second, third)).toEqual([Master, Slave, Slave]);
  const texts = ["one", "two", "three"];
  // One text must reach the service before the next tab writes, or the order expected below would
  // be a matter of luck.
  for (const [index, text] of texts.entries()) {
    await say(tabs[index] as Tab, text);
    await vi.waitFor(async () => expect(await arrived()).toContain(text));
  }
  // The second and third tab never opened the timeline themselves: their windows come from the
  // Master.
  await vi.waitFor(() => {
    for (const tab of tabs) expect(textsIn(tab)).toEqual(texts);
  });
  // Three tabs, one request for the state: the Slaves got theirs without asking the service.
  expect(service.calls(SyncService.method.getUserState)).toHaveLength(1);
});

test("a message is on screen at once and arrives, whichever tab goes at that moment", async () => {
  const [first, second, third] = [await openTab(), await openTab(), await openTab()];
  // While this is held no message can be finished, so what is written stays pending through both
  // changes of Master.
  const letGo = service.hold(sendMessage);
  await say(first, "from the master");
  await say(second, "from the next one");
  await vi.waitFor(() => expect(waitingIn(third)).toHaveLength(2));
  await first.client.stop();
  // Nobody is the master right now.
  await say(third, "to nobody");
  // Checked without waiting: the message shows as soon as send has resolved, with no Master to
  // take it.
  expect(waitingIn(third)).toContain("to nobody");
  await vi.waitFor(() => expect(second.client.role).toBe(Master));
  // The second Master goes while the service still holds the answers, so the third tab inherits
  // what two others left open.
  await second.client.stop();
  letGo();
  const all = ["from the master", "from the next one", "to nobody"];
  // Sorted, because the order is not the point here. Exactly three entries show that nothing was
  // lost, and that nothing sent again by a later Master was stored twice.
  await vi.waitFor(async () => expect((await arrived()).toSorted()).toEqual(all));
  await vi.waitFor(() => expect(waitingIn(third)).toEqual([]));
});

test("what an earlier page left on the disk goes out before what the next one writes", async () => {
  await openTab();
  const unheard = await openTab({
    // What this tab says about its actions goes to a channel of another name, so the Master
    // doesn't hear of the message and it stays on the disk.
    createChannel: (name) => new BroadcastChannel(name.endsWith(":actions") ? "deaf" : name),
  });
  await say(unheard, "older");
  // Without this the tab could stop before its message is on the disk, and there would be nothing
  // to find.
  await unheard.client.messagesStored();
  await unheard.client.stop();
  // Not awaited on purpose: the next line writes while this tab is still starting, when the older
  // message may not have been read from the disk yet.
  const opened = openTab();
  await say(tabs.at(-1) as Tab, "newer");
  await opened;
  await vi.waitFor(async () => expect(await arrived()).toHaveLength(2));
  expect(await arrived()).toEqual(["older", "newer"]);
});

test("a tab that has copied all goes on at once, without the whole state", async () => {
  const boris = await service.createUser({ name: "Boris", handle: "boris" });
  const { bundle } = await service.as(anna).sync.getUserState({});
  // The setup keeps the timeline's id alone, but joining needs the chat's, so it is looked up in
  // the user's state.
  const group = bundle?.chats.find((chat) => uuidToString(chat.timelineId) === timelineId);
  await service.as(boris).chat.joinChat({ chatId: group?.id });
  const [first, second] = [await openTab(), await openTab()];
  await second.client.timeline.open(timelineId);
  await say(second, "to the master");
  await vi.waitFor(() => expect(textsIn(second)).toEqual(["to the master"]));
  const unread = () => second.client.stores.readStates.get(timelineId)?.unreadCount ?? 0;
  const before = unread();
  // From here a request for the whole state gets no answer until letGo, so what the second tab
  // shows below can't have come from one.
  const letGo = service.hold(SyncService.method.getUserState);
  await first.client.stop();
  await service.as(boris).timeline.sendMessage({
    target: { to: { case: "timelineId", value: uuidFromString(timelineId) } },
    randomId: uuidFromString(randomUuid()),
    text: formatted("to the next one"),
  });
  await vi.waitFor(() => expect(textsIn(second)).toEqual(["to the master", "to the next one"]));
  // Exactly one more than before: a message that was missed or counted twice in the change of
  // Master would show here.
  expect(unread()).toBe(before + 1);
  letGo();
});

test("a tab that takes over before it knows what the last master knew misses nothing", async () => {
  const first = await openTab();
  await first.client.timeline.open(timelineId);
  await say(first, "as written");
  await vi.waitFor(() => expect(textsIn(first)).toEqual(["as written"]));
  await historyStored();
  const storedPlaces = () => disk().table("cursors").getAll();
  const second = await openTab({
    // Deaf to the mirror, this tab keeps the text it read from the disk and doesn't see the edit
    // made in the first one.
    createChannel: (name) => new BroadcastChannel(name.endsWith(":mirror") ? "deaf" : name),
  });
  const before = await storedPlaces();
  const msgId = first.client.stores.lastMessages.get(timelineId)?.msgId ?? 0n;
  await first.client.timeline.edit(timelineId, msgId, formatted("as corrected"));
  // Waits until the stored places have moved on after the edit. Now the disk is ahead of what the
  // second tab shows, and reading on from there alone would skip the correction.
  await vi.waitFor(async () => expect(await storedPlaces()).not.toEqual(before));
  // Proves that the tab is really behind before it takes over; otherwise the last check would show
  // nothing.
  expect(textsIn(second)).toEqual(["as written"]);
  await first.client.stop();
  await vi.waitFor(() => expect(textsIn(second)).toEqual(["as corrected"]));
});

test("a tab that has copied only a part of the last master's world begins anew", async () => {
  /** The last part never comes. */
  class BrokenChannel extends BroadcastChannel {
    override addEventListener(
      ...[type, hear, options]: Parameters<BroadcastChannel["addEventListener"]>
    ) {
      // Passes on all but the message marked as last, so the tab has data to show but no sign that
      // the copy is whole.
      const hearSome = (event: MessageEvent) => {
        if (!event.data.isLast) (hear as (event: MessageEvent) => void)(event);
      };
      super.addEventListener(type, hearSome as never, options);
    }
  }
  const first = await openTab();
  await first.client.timeline.open(timelineId);
  await say(first, "as written");
  await vi.waitFor(() => expect(textsIn(first)).toEqual(["as written"]));
  const second = await openTab({ createChannel: (name) => new BrokenChannel(name) });
  // The parts before the last did come, so this tab looks complete from the outside when it takes
  // over.
  await vi.waitFor(() => expect(textsIn(second)).toEqual(["as written"]));
  // As if the last master had been behind this tab.
  second.client.stores.chats.clear();
  await first.client.stop();
  await vi.waitFor(() => expect(second.client.stores.chats.size).toBeGreaterThan(0));
  // One request from the first Master and one from the second tab, which didn't build on its
  // partial copy.
  expect(service.calls(SyncService.method.getUserState)).toHaveLength(2);
});

test.each(["another tab takes over", "the page is loaded anew"])(
  "what another device changes while the user's own word still shows is there when %s",
  async (how) => {
    const first = await openTab();
    await first.client.timeline.open(timelineId);
    await say(first, "hello");
    await vi.waitFor(async () => expect(await arrived()).toEqual(["hello"]));
    const msgId = first.client.stores.lastMessages.get(timelineId)?.msgId ?? 0n;
    // Opened before the changes, it follows them as a Slave. In the other case the next tab opens
    // after the first has stopped and must rely on disk and service.
    const second = how === "another tab takes over" ? await openTab() : undefined;
    await first.client.timeline.setDraft(timelineId, formatted("begun here"));
    await first.client.timeline.setReactions(timelineId, msgId, ["👍"]);
    const { setReactions, setDraft } = TimelineService.method;
    // The user's own draft and reaction must have reached the service before the phone changes
    // them, or they could overwrite what the phone did.
    await vi.waitFor(() => {
      for (const method of [setReactions, setDraft]) expect(service.calls(method)).toHaveLength(1);
    });

    // The same user, calling the service directly and past the tabs, stands for another device.
    const phone = service.as(anna);
    const place = { timelineId: uuidFromString(timelineId) };
    await phone.timeline.setReactions({ ...place, msgId, emojis: ["🔥"] });
    await phone.timeline.clearDraft(place);
    // By then all that came before has come too.
    await phone.chat.upsertFolder({ title: "Walks" });
    // The folder was made last, so once it shows, the changed reaction and the cleared draft have
    // been delivered as well.
    await vi.waitFor(() => expect((second ?? first).client.stores.folders.size).toBe(1));
    // The places are stored once a second.
    if (!second) await new Promise((resolve) => setTimeout(resolve, 1200));

    await first.client.stop();
    const next = second ?? (await openTab());
    const emojis = () =>
      [...(next.client.stores.windows.get(timelineId)?.reactions.values() ?? [])].flatMap(
        (reaction) => reaction.emojis,
      );
    // The reaction set here was replaced and the draft cleared elsewhere, so neither of the user's
    // own earlier values may come back with the new Master.
    await vi.waitFor(() => {
      expect(next.client.role).toBe(Master);
      expect(next.client.stores.drafts.has(timelineId)).toBe(false);
      expect(emojis()).toEqual(["🔥"]);
    });
  },
);

test("a chat opened before the first answer shows what was changed meanwhile", async () => {
  const { client } = await openTab();
  await client.timeline.open(timelineId);
  await say(tabs[0] as Tab, "as written");
  await vi.waitFor(() => expect(textsIn(tabs[0] as Tab)).toEqual(["as written"]));
  await historyStored();
  const msgId = client.stores.lastMessages.get(timelineId)?.msgId ?? 0n;
  // The old text is on the disk by now. The edit below happens while no client runs, so only the
  // service knows of it.
  await client.stop();
  const corrected = { timelineId: uuidFromString(timelineId), msgId, text: formatted("corrected") };
  await service.as(anna).timeline.editMessage(corrected);

  const answer = service.hold(SyncService.method.getUserState);
  // Resolves although the state is still held: start doesn't wait for that answer, and the chat is
  // opened before it.
  const next = await openTab();
  await next.client.timeline.open(timelineId);
  answer();
  await vi.waitFor(() => expect(textsIn(next)).toEqual(["corrected"]));
});

test("an answer to the last master leaves nothing behind that the next one doesn't know", async () => {
  const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
  const group = { kind: ChatKind.GROUP, title: "Attic", handle: "attic_people" };
  const { id: chatId } = (await service.as(oleg).chat.createChat(group)).chat as Chat;
  const attic = uuidToString(chatId) as string;
  const browser = new Browser(anna, service.tokenOf(anna), service.url);
  const [slow, quick] = [new TestTab(browser, [], 400), new TestTab(browser, [], 0)];
  const knowsAttic = ({ client }: TestTab<TestUser>) => client.stores.chats.has(attic);
  await slow.start();
  await quick.start();
  // Left open, as the role is lost while the join is under way. Whether it then succeeds or fails
  // doesn't matter here, so a rejection is swallowed.
  const joined = slow.client.chats.join(attic).catch(() => {});
  // The join must be at the service before the role goes; otherwise there would be no late answer
  // to test.
  await vi.waitFor(() => expect(service.calls(ChatService.method.joinChat)).toHaveLength(1));
  void slow.loseRole();
  await vi.waitFor(() => expect(knowsAttic(quick)).toBe(true));
  await service.as(anna).chat.leaveChat({ chatId });
  await vi.waitFor(() => expect(knowsAttic(quick)).toBe(false));
  await joined;
  // The answer to the join may reach the slow tab after the chat was left again. It must not keep
  // a chat there that the new Master no longer has.
  await vi.waitFor(() => expect(knowsAttic(slow)).toBe(false));
  // These two were not made by openTab, so afterEach doesn't know them.
  for (const { client } of [slow, quick]) await client.stop();
});

test("a newer build takes the work over, with all that isn't done", async () => {
  const old = await openTab();
  // The first message is under way and can't finish, so the second is still waiting when the newer
  // build comes.
  const letGo = service.hold(sendMessage);
  await say(old, "begun by the old one");
  await say(old, "not begun yet");
  const newer = await openTab({ build: 2 });
  await vi.waitFor(() => expect(rolesOf(old, newer)).toEqual([Slave, Master]));
  await vi.waitFor(() => expect(waitingIn(newer)).toHaveLength(2));
  letGo();
  // Both the order and the number count: the message that the old tab had already begun must not
  // appear twice.
  await vi.waitFor(async () =>
    expect(await arrived()).toEqual(["begun by the old one", "not begun yet"]),
  );
  // The old tab is a Slave now, and must still learn that its messages are done.
  await vi.waitFor(() => expect([waitingIn(old), waitingIn(newer)]).toEqual([[], []]));
});

test("an album that is refused as a whole says so once", async () => {
  const tab = await openTab();
  // Two letters, two refusals: one for each message of the album.
  for (const _ of "ab") service.failNext(sendMessage, { error: new Refusal(7, "no") });
  const groupedId = randomUuid();
  for (const text of ["one", "two"]) {
    await tab.client.timeline.send({
      target: { timelineId },
      text: formatted(text),
      groupedId,
    });
  }
  const states = () => tab.client.stores.pendingByTimeline(timelineId).map(({ state }) => state);
  const { Rejected } = PendingState;
  await vi.waitFor(() => expect(states()).toEqual([Rejected, Rejected]));
  // A second notice would come late, if at all, so the count is taken after a pause.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(tab.notices).toHaveLength(1);
});

test("the user hears of a refused message once, where he wrote it if he can", async () => {
  const [master, writer, third] = [await openTab(), await openTab(), await openTab()];
  const refuse = () => service.failNext(sendMessage, { error: new Refusal(7, "no") });
  const shownIn = ({ client }: Tab) => client.stores.pendingByTimeline(timelineId)[0];
  refuse();
  await say(writer, "refused");
  // The Master does the sending, but the notice comes up in the tab where the message was written.
  await vi.waitFor(() => expect(writer.notices).toMatchObject([{ kind: "messageRejected" }]));
  // The first call was refused. The retry in round 2 is refused again, so round 3 still finds a
  // rejected message; its retry is let through, and the text arrives with the third call.
  for (const times of [2, 3]) {
    expect(shownIn(third)).toMatchObject({ state: PendingState.Rejected, error: { code: 7 } });
    if (times === 2) refuse();
    third.client.stores.retryPending(shownIn(third)?.randomId ?? "");
    await vi.waitFor(() => {
      expect(service.calls(sendMessage)).toHaveLength(times);
      // In the last round the message may be gone from the list altogether, which passes here too.
      expect(shownIn(third)?.state).not.toBe(PendingState.Pending);
    });
  }
  expect(await arrived()).toEqual(["refused"]);

  const letGo = service.hold(sendMessage);
  await say(writer, "refused too");
  // Three calls were made for the first message, so the fourth shows that this one has reached the
  // service before its writer goes.
  await vi.waitFor(() => expect(service.calls(sendMessage)).toHaveLength(4));
  await writer.client.stop();
  refuse();
  letGo();
  await vi.waitFor(() => expect(master.notices).toHaveLength(1));
  // The writer still has its single notice from the first message: the refused retry added none.
  // The third tab asked for the retries and heard nothing.
  expect([writer.notices.length, third.notices.length]).toEqual([1, 0]);

  // It may lie where nobody comes any more: the next start tries again, and says nothing.
  for (const { client } of [master, third]) await client.stop();
  refuse();
  const next = await openTab();
  await vi.waitFor(() => expect(shownIn(next)?.state).toBe(PendingState.Rejected));
  // An absence can't be waited for, so a notice gets this long to turn up.
  await new Promise((resolve) => setTimeout(resolve, 1200));
  expect(next.notices).toEqual([]);
});

test("what passes quickly is heard in every tab, and a new post told in one", async () => {
  for (const _ of [1, 2, 3]) await openTab();
  const tell = (kind: MessageInitShape<typeof EphemeralEventSchema>["kind"]) =>
    service.engine.transact(({ outcome }) => {
      outcome.ephemeral.push({ to: { userId: anna.id }, event: { kind } });
    });
  const post = create(NewsPostSchema, { id: uuidFromString(anna.id) });
  // Stands in for one call of get, whichever tab makes it, and puts the post into the first tab's
  // store as a real answer would. A second call would reach the real method.
  vi.spyOn(NewsZone.prototype, "get").mockImplementationOnce(async () => {
    tabs[0]?.client.stores.news.setKey(anna.id, post);
    return true;
  });
  tell({ case: "newsPublished", value: { post } });
  tell({ case: "interactionAck", value: { toast: "Done" } });
  await vi.waitFor(() => {
    // The news was sent before the toast and is still missing here: it comes as a notice, not as
    // an event, and in one of the three tabs.
    for (const { events } of tabs) expect(events).toMatchObject([{ toast: "Done" }]);
    expect(tabs.flatMap(({ notices }) => notices)).toMatchObject([{ kind: "newsPublished", post }]);
  });
});

test("a file brought by one tab can be sent by all, and its progress is told", async () => {
  const [first, second] = [await openTab(), await openTab()];
  const onProgress = vi.fn();
  const blob = new Blob(["notes"]);
  const description = { blob, mime: "text/plain", fileName: "notes.txt" };
  const file = await second.client.media.upload(description, { onProgress });
  // The text is five bytes long, so the last report is 5 of 5.
  expect(onProgress).toHaveBeenLastCalledWith(5, 5);
  const fileId = uuidToString(file.id) as string;
  const fileIds = [fileId];
  // The file was uploaded in the second tab; the first must be able to send it by its id as well.
  for (const { client } of [first, second]) {
    await client.timeline.send({ target: { timelineId }, fileIds });
  }
  const sent = { target: { timelineId }, text: formatted("with it") };
  const media = { ...description, kind: "file" } as const;
  await second.client.timeline.sendWithMedia(sent, [media]);
  // Three messages were sent, but arrived leaves out the two without text.
  await vi.waitFor(async () => expect(await arrived()).toEqual(["with it"]));
  const files = service.calls(sendMessage).map(({ request }) => request.files.length);
  // One file in each of the three requests, whether it was named by its id or uploaded along with
  // the message.
  expect(files).toEqual([1, 1, 1]);
});

test("a picture loads in the tab that has its token, whatever the others know", async () => {
  const [first, second] = [await openTab(), await openTab()];
  const blob = new Blob(["notes"]);
  const file = await first.client.media.upload({ blob, mime: "text/plain", fileName: "notes.txt" });
  const fileId = uuidToString(file.id) as string;
  // Turns the knowledge round: the Master loses the file's record and the Slave has it, so the
  // address must come from what the asking tab knows.
  first.client.stores.files.delKey(fileId);
  second.client.stores.files.setKey(fileId, file);
  expect(await second.client.media.downloadUrl(fileId)).toContain("http");
});

test("a guest's call begins as soon as there is a line, and follows its one timeline", async () => {
  // The first request for the timeline's state fails, and start must get over it: the timeline is
  // expected as soon as start resolves.
  service.failNext(SyncService.method.getTimelineState);
  const guest = createHeadlessClient({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => service.tokenOf(anna) },
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
    guest: { selfId: anna.id, timelineId },
  });
  await guest.start();
  expect(guest.stores.timelines.has(timelineId)).toBe(true);
  await guest.timeline.open(timelineId);
  await guest.timeline.send({ target: { timelineId }, text: formatted("Hello") });
  await vi.waitFor(() => expect(textsIn({ client: guest })).toEqual(["Hello"]));
  // A guest has one timeline to follow and must not ask for the state of a whole user.
  expect(service.calls(SyncService.method.getUserState)).toEqual([]);
  await guest.stop();
});

test("who signs out leaves nothing on the disk and sends nothing more", async () => {
  const { client } = await openTab();
  const letGo = service.hold(sendMessage);
  await say(tabs[0] as Tab, "begun");
  await say(tabs[0] as Tab, "not begun yet");
  const { stores } = cacheLayout(anna.id);
  const recordsIn = async (store: string) => Object.keys(await disk().table(store).getAll());
  // Both records must be on the disk first, or finding it empty afterwards would prove nothing.
  await vi.waitFor(async () => expect(await recordsIn("outbox")).toHaveLength(2));
  await client.signOut();
  // The held answer comes after the sign-out, when it must not write anything back to the disk.
  letGo();
  await new Promise((resolve) => setTimeout(resolve, 1200));
  expect((await Promise.all(stores.map(recordsIn))).flat()).toEqual([]);
  // That is the message already begun; the one behind it in the outbox was never sent.
  expect(service.calls(sendMessage)).toHaveLength(1);
  expect(client.stores.chats.size).toBe(0);
});
