import { expect, type Page, test } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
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

let service: TestService;
let anna: TestUser;
let boris: TestUser;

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

test("many tabs work as one, and a crash of the one that did the work loses nothing", async ({
  context,
  browser,
}) => {
  const his = await openPage(await browser.newContext(), service);
  await signIn(his, boris);
  await openChat(his);
  const first = await openPage(context, service);
  await signIn(first, anna);
  await openChat(first);
  const others = [
    await openPage(context, service),
    await openPage(context, service),
    await openPage(context, service),
  ];
  for (const page of others) await expect(page.getByRole("status")).toHaveText("slave, live");
  await expect(first.getByRole("status")).toHaveText("master, live");
  const asked = service.calls(SyncService.method.getUserState);
  expect(asked.filter(({ userId }) => userId === anna.id)).toHaveLength(1);

  const said: string[] = [];
  for (const [index, page] of [first, ...others].entries()) {
    await openChat(page);
    await say(page, `from tab ${index + 1}`);
    said.push(`Anna: from tab ${index + 1}`);
    await expectMessages([his, first], said);
  }
  await expectMessages(others, said);

  service.refuseSockets(true);
  service.dropSockets(anna);
  await say(first, "written without a line");
  for (const page of others) {
    await expect(messages(page).last()).toHaveText("pending: written without a line");
  }
  void (await context.newCDPSession(first)).send("Page.crash").catch(() => {});
  await expect
    .poll(async () => (await Promise.all(others.map(roleOf))).join(), { timeout: 2000 })
    .toContain("master");
  service.refuseSockets(false);
  await expectMessages([his, ...others], [...said, "Anna: written without a line"]);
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
  expect(await countRecords(pages[0])).toBeGreaterThan(10);

  const sleeper = await context.newCDPSession(pages[2]);
  await sleeper.send("Page.setWebLifecycleState", { state: "frozen" });
  service.refuseSockets(true);
  service.dropSockets();
  await say(pages[0], "Never sent");
  await pages[1].evaluate(() => clientPage.iamClient.auth.signOut());
  for (const page of pages.slice(0, 2)) {
    await expect(page.getByRole("heading")).toHaveText("Signed out");
  }
  await expect.poll(() => countRecords(pages[0])).toBe(0);

  service.refuseSockets(false);
  const carla = await service.createUser({ name: "Carla", handle: "carla" });
  await signIn(pages[0], carla);
  await sleeper.send("Page.setWebLifecycleState", { state: "active" });
  for (const page of pages) {
    await expect(page.getByRole("heading")).toHaveText(`Chats of ${carla.email}`);
    await expect(page.getByRole("status")).toHaveText(/live/);
    // Only her place for saved messages, which has no title.
    await expect(page.getByLabel("Chats").getByRole("listitem")).toHaveText([""]);
  }
  expect(service.calls(TimelineService.method.sendMessage)).toHaveLength(1);
});
