/*
 * Checks how several tabs of one user share their work: one is master and holds the only stream of
 * events, the others are slaves, and all show the same. Tests close, crash, freeze or pause tabs
 * at chosen moments and then look at three places: what the pages show, what records they have
 * stored, and which calls and streams reached the service. Tabs of one user share a browser
 * context, and with it their session and storage. Helpers that watch have to start before the
 * thing they watch, as they know nothing of what came earlier.
 */
import { expect, type JSHandle, type Page } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import type { TableStore } from "@/lib/store/table-store";
import type { SyncHub } from "../service/sync/hub";
import type { SyncStream } from "../service/sync/sync-stream";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import {
  countRecords,
  expectMessages,
  messages,
  openChat,
  openPage,
  say,
  signIn,
} from "./testing/client-page";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;

// Each test gets a service of its own, because calls are counted from its start and `streamsOf`
// changes its hub.
test.beforeEach(async () => {
  service = await startTestService({ pages: "dev" });
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  boris = await service.createUser({ name: "Boris", handle: "boris" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const { id } = (await service.as(anna).chat.createChat(group)).chat as Chat;
  await service.as(boris).chat.joinChat({ chatId: id });
});
test.afterEach(() => service.stop());

const roleOf = (page: Page) => page.getByRole("status").innerText();

/** The streams of events that a person has open, as the service sees them. */
function streamsOf({ id }: TestUser): ReadonlySet<SyncStream> {
  // The hub's `open` and `close` are replaced by ones that keep a set and then call the originals,
  // with the hub as `this`. The set stays up to date after it is returned. Streams that were open
  // before aren't in it, so this is called before the user's first page signs in.
  const hub = service.engine.hub as SyncHub;
  const { open, close } = hub;
  const streams = new Set<SyncStream>();
  hub.open = (caller, outlet) => {
    const stream = open.call(hub, caller, outlet);
    if (caller.userId === id) streams.add(stream);
    return stream;
  };
  hub.close = (stream) => {
    streams.delete(stream);
    close.call(hub, stream);
  };
  return streams;
}

/** Waits until pages have sent so many messages off, whether the service has answered or not. */
const whenCalled = (count: number) =>
  expect
    .poll(() => service.calls(TimelineService.method.sendMessage).length, { intervals: [10] })
    .toBeGreaterThanOrEqual(count);

/** A window of messages, a list or a record. */
type Row = { messages?: readonly unknown[]; length?: number };

/** Notes from now on what vanishes from the tables of a page, be it for a moment. */
const watchTables = (page: Page) =>
  page.evaluateHandle(() => {
    const losses: string[] = [];
    // These three are left out because their entries come and go in normal use: a pending message
    // goes once it has arrived.
    const { pendingMessages, pendingIdsByTimeline, typing, ...stores } =
      clientPage.clientAtom.get()?.stores ?? {};
    for (const [name, store] of Object.entries(stores)) {
      // Stores without `keys` hold a single value and have no rows to compare.
      if (!("keys" in store)) continue;
      const table = store as TableStore<Row>;
      // A window of messages counts its messages, a list its entries, and a plain record as 1. A
      // row that is gone counts as 0 below, so losing a record shows just like a list that got
      // shorter.
      const sizeOf = ({ messages, length = 1 }: Row) => messages?.length ?? length;
      const sizes = () => new Map([...table.entries()].map(([key, row]) => [key, sizeOf(row)]));
      let before = sizes();
      table.listen(() => {
        const now = sizes();
        for (const [key, size] of before) {
          if (size > (now.get(key) ?? 0)) losses.push(`${name} ${key}`);
        }
        // Each change is compared with the state right before it, so a row that vanishes and comes
        // back at once is still noted.
        before = now;
      });
    }
    return losses;
  });

test("five tabs work as one, and when the one that did the work goes, nothing is missing", async ({
  context,
  browser,
}) => {
  // Boris has a context of his own, so what he sees has gone through the service.
  const his = await openPage(await browser.newContext(), service);
  await signIn(his, boris);
  await openChat(his);
  const streams = streamsOf(anna);
  const tabs = [await openPage(context, service)];
  await signIn(tabs[0] as Page, anna);
  const losses = new Map<Page, JSHandle<string[]>>();
  const said: string[] = [];
  for (const number of [1, 2, 3, 4, 5]) {
    // Only the first tab exists already, since it had to sign in; the others open here and find
    // the session.
    const tab = tabs[number - 1] ?? (await openPage(context, service));
    if (!tabs.includes(tab)) tabs.push(tab);
    await openChat(tab);
    // The first tab is master and stays so while others join.
    await expect(tab.getByRole("status")).toHaveText(number > 1 ? "slave, live" : "master, live");
    losses.set(tab, await watchTables(tab));
    await say(tab, `from tab ${number}`);
    said.push(`Anna: from tab ${number}`);
    await expectMessages([his, ...tabs], said);
  }
  // Five tabs, but one stream: the slaves get their events through the master.
  expect(streams.size).toBe(1);

  // Takes the master out of `tabs`, so that later checks cover only those that remain. One tab has
  // to show "master, live" at that moment.
  const takeMaster = async () => {
    const roles = await Promise.all(tabs.map(roleOf));
    return tabs.splice(roles.indexOf("master, live"), 1)[0] as Page;
  };
  const kill = async (tab: Page) => {
    // A crashed page may never answer, so the command isn't awaited and its error is dropped.
    void (await context.newCDPSession(tab)).send("Page.crash").catch(() => {});
  };
  const states = () => service.calls(SyncService.method.getUserState).length;
  const statesBefore = states();
  for (const leave of [(tab: Page) => tab.close(), kill]) {
    const master = await takeMaster();
    const [stream] = streams;
    const sent = service.calls(TimelineService.method.sendMessage).length;
    await say(master, "and goes");
    // The tab goes as soon as its call has reached the service, perhaps before it has heard the
    // answer. The next master must neither lose that message nor show it twice.
    await whenCalled(sent + 1);
    await leave(master);
    // The stream of a crashed tab may stay open for a while, so only streams other than the old
    // one are counted.
    const followers = () => [...streams].filter((each) => each !== stream).length;
    await expect.poll(followers, { intervals: [50] }).toBe(1);
    said.push("Anna: and goes");
    await expectMessages([his, ...tabs], said);
  }
  // The next one has copied all, and needn't wait for the whole state.
  expect(states()).toBe(statesBefore);

  const master = await takeMaster();
  const kept = () => countRecords(tabs[0] as Page, "outbox");
  // The outbox is read from a tab that stays. It has to be empty first, so that the 1 further down
  // can only be the new message.
  await expect.poll(kept).toBe(0);
  // Refusing comes before dropping, or a tab could connect again in between.
  service.refuseSockets(true);
  service.dropSockets(anna);
  await say(master, "written without a line");
  for (const tab of tabs) {
    await expect(messages(tab).last()).toHaveText("pending: written without a line");
  }
  // It is shown before it lies on the disk, a few milliseconds in which nothing could save it.
  await expect.poll(kept, { intervals: [10] }).toBe(1);
  await kill(master);
  const roles = async () => (await Promise.all(tabs.map(roleOf))).join();
  // Without a line the new master can't be "live", so only the first word is looked for.
  await expect.poll(roles).toContain("master");
  service.refuseSockets(false);
  // The tab that wrote the message is gone, so the new master can only have it from what was
  // shared or stored.
  await expectMessages([his, ...tabs], [...said, "Anna: written without a line"]);
  for (const tab of tabs) expect(await losses.get(tab)?.jsonValue()).toEqual([]);
});

test("what is asked of a tab that hangs is done once, by the next master", async ({ context }) => {
  const hanging = await openPage(context, service);
  await signIn(hanging, anna);
  const other = await openPage(context, service);
  await expect(other.getByRole("status")).toHaveText("slave, live");
  const debug = await context.newCDPSession(hanging);
  await debug.send("Debugger.enable");
  // A paused debugger stops the tab's scripts while the tab itself stays open, so it is still
  // there but does nothing.
  await debug.send("Debugger.pause");
  await other.evaluate(() =>
    clientPage.clientAtom.get()?.chats.create({ kind: "group", title: "Choir" }),
  );
  // Only now can the old master go on. It has to find that another took its place, and leave alone
  // what it was asked before.
  await debug.send("Debugger.resume");
  await expect(hanging.getByRole("status")).toHaveText("slave, live");
  for (const page of [hanging, other]) {
    await expect(page.getByRole("button", { name: "Choir" })).toHaveCount(1);
  }
  const { bundle } = await service.as(anna).sync.getUserState({});
  // The pages could hide a second chat, so the service is asked as well.
  expect(bundle?.chats.filter(({ title }) => title === "Choir")).toHaveLength(1);
});

/** How many members and unread messages the page counts in the group. */
const countsIn = (page: Page) =>
  page.evaluate(() => {
    const { chats, participantsCount, readStates } = clientPage.clientAtom.get()?.stores ?? {};
    // Ids differ from run to run, so the group is found by its title; without it the id is empty.
    const [chatId = ""] =
      [...(chats?.entries() ?? [])].find(([, one]) => one.title === "Hikes") ?? [];
    // The highest count stands for the group, as Hikes is the only place where others write in
    // this test.
    const unread = [...(readStates?.values() ?? [])].map(({ unreadCount }) => unreadCount);
    return { members: participantsCount?.get(chatId), unread: Math.max(...unread) };
  });

test("what was counted just before a crash isn't counted again when its events come again", async ({
  context,
}) => {
  const first = await openPage(context, service);
  await signIn(first, anna);
  await openChat(first);
  const [{ id, timelineId } = {}] =
    (await service.as(anna).sync.getUserState({})).bundle?.chats.filter(
      ({ title }) => title === "Hikes",
    ) ?? [];
  const { unread } = await countsIn(first);
  const places = () => countRecords(first, "cursors");
  // Once places are stored, the next tab can go on from them, which is the case under test.
  await expect.poll(places).toBeGreaterThan(0);

  const newcomers = await Promise.all(
    ["Clara", "Dora", "Emil"].map((name) => service.createUser({ name })),
  );
  const target = { to: { case: "timelineId", value: timelineId as never } } as const;
  for (const newcomer of newcomers) {
    // Each newcomer joins before writing. Three of them with Anna and Boris make the 5 members
    // expected below.
    await service.as(newcomer).chat.joinChat({ chatId: id });
    await service.as(newcomer).timeline.sendMessage({ target, text: { text: "Hello" } });
  }
  await expect.poll(async () => (await countsIn(first)).members).toBe(5);
  const counted = await countsIn(first);
  // The rows are stored by now, and the places of their events up to a second later.
  await first.waitForTimeout(200);
  void (await context.newCDPSession(first)).send("Page.crash").catch(() => {});

  const next = await openPage(context, service);
  await expect(next.getByRole("status")).toHaveText("master, live");
  // Time for repeated events to arrive; a check made at once could pass before they do.
  await next.waitForTimeout(500);
  expect(await countsIn(next)).toEqual(counted);
  // Had the count not grown, equal numbers would prove nothing.
  expect(counted.unread).toBeGreaterThan(unread);
});

/** Gives a page the code of the next release. */
async function updateCode(page: Page, build: number): Promise<void> {
  // The build's number may stand in the code as hexadecimal or as ten digits. `Number` reads both:
  // if the build were 1000000000, `0x3b9aca00` would match too and become 1000000001. Other
  // numbers go back as they were.
  const numbers = /0x[\da-f]+|\d{10}/g;
  await page.route("**/*.js", async (route) => {
    const response = await route.fetch();
    const code = await response.text();
    const newer = (number: string) => (Number(number) === build ? `${build + 1}` : number);
    await route.fulfill({ response, body: code.replaceAll(numbers, newer) });
  });
}

test("a newer build takes over from an older one, with what is on its way", async ({ context }) => {
  const streams = streamsOf(anna);
  const old = await openPage(context, service);
  await signIn(old, anna);
  await openChat(old);
  await say(old, "arrived");
  await expectMessages([old], ["Anna: arrived"]);
  // The service now keeps sent messages waiting until `letGo`, so "begun" is under way while "not
  // begun yet" still waits behind it.
  const letGo = service.hold(TimelineService.method.sendMessage);
  await say(old, "begun");
  await say(old, "not begun yet");
  const losses = await watchTables(old);

  // The build is read from the locks that the old tab's origin holds, whose names carry it after
  // an "@". Names without one are passed over.
  const build = await old.evaluate(async () => {
    const { held = [] } = await navigator.locks.query();
    return Number(held.map(({ name = "" }) => name.split("@")[1]).find(Boolean));
  });
  const newer = await context.newPage();
  // The route has to be set before the page loads, or it would get the old code.
  await updateCode(newer, build);
  await newer.goto(old.url());
  // The old tab is neither closed nor stuck, and still has to give up its role to the newer build.
  await expect(newer.getByRole("status")).toHaveText("master, live");
  await expect(old.getByRole("status")).toHaveText("slave, live");
  expect(streams.size).toBe(1);
  await openChat(newer);
  const waiting = ["pending: begun", "pending: not begun yet"];
  await expectMessages([old, newer], ["Anna: arrived", ...waiting]);
  letGo();
  // Both messages arrive once and in the order of writing, though the one that sent "begun" is no
  // longer master.
  await expectMessages([old, newer], ["Anna: arrived", "Anna: begun", "Anna: not begun yet"]);
  expect(await losses.jsonValue()).toEqual([]);
});

test("signing out in one tab leaves nothing for the next user in any", async ({ context }) => {
  const pages = [
    await openPage(context, service),
    await openPage(context, service),
    await openPage(context, service),
  ] as const;
  await signIn(pages[0], anna);
  for (const page of pages) await openChat(page);
  await say(pages[1], "Between us");
  await expectMessages(pages, ["Anna: Between us"]);
  // Something has to be stored first, or the later 0 would mean nothing.
  expect(await countRecords(pages[0])).toBeGreaterThan(10);

  const sleeper = await context.newCDPSession(pages[2]);
  // A frozen tab runs no scripts, so it can't take part in the sign-out and learns of it only when
  // it wakes.
  await sleeper.send("Page.setWebLifecycleState", { state: "frozen" });
  const letGo = service.hold(TimelineService.method.sendMessage);
  await say(pages[0], "On its way");
  await say(pages[0], "Never sent");
  // "Between us" was the first call and "On its way" is the second, which is held. "Never sent"
  // waits behind it.
  await whenCalled(2);
  // It is another tab that signs out, not the one with the unsent messages.
  await pages[1].evaluate(() => clientPage.iamClient.auth.signOut());
  for (const page of pages.slice(0, 2)) {
    await expect(page.getByRole("heading")).toHaveText("Signed out");
  }
  await expect.poll(() => countRecords(pages[0])).toBe(0);
  const kept = await pages[0].evaluate(() => JSON.stringify(localStorage));
  expect(kept).not.toContain(anna.email);

  // The held call is answered only when Anna is gone, and its answer must bring nothing of hers
  // back.
  letGo();
  const carla = await service.createUser({ name: "Carla", handle: "carla" });
  await signIn(pages[0], carla);
  // The sleeper still has Anna's chats in memory when it wakes, and has to end up with Carla's
  // like the others.
  await sleeper.send("Page.setWebLifecycleState", { state: "active" });
  for (const page of pages) {
    await expect(page.getByRole("heading")).toHaveText(`Chats of ${carla.email}`);
    await expect(page.getByRole("status")).toHaveText(/live/);
    // Only her place for saved messages, which has no title.
    await expect(page.getByLabel("Chats").getByRole("listitem")).toHaveText([""]);
    // Whoever signs out themselves needn't hear that their session was ended.
    expect(await page.evaluate(() => clientPage.notices)).toEqual([]);
  }
  // Still two calls: "Never sent" went out neither for Anna nor under Carla's name.
  expect(service.calls(TimelineService.method.sendMessage)).toHaveLength(2);
});
