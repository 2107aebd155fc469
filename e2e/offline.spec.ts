import { expect, test } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import {
  countRecords,
  expectMessages,
  openChat,
  openPage,
  say,
  signIn,
} from "./testing/client-page";

let service: TestService;
let anna: TestUser;

test.beforeEach(async () => {
  service = await startTestService({ pages: "dev" });
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  await service.as(anna).chat.createChat(group);
});
test.afterEach(() => service.stop());

test("without the service everything last seen is there, and what is written waits", async ({
  context,
}) => {
  const page = await openPage(context, service);
  await signIn(page, anna);
  await openChat(page);
  await say(page, "See you at the harbour");
  await expectMessages([page], ["Anna: See you at the harbour"]);
  // Windows of messages are stored about once a second.
  await expect.poll(() => countRecords(page, "windows")).toBe(1);

  service.refuseSockets(true);
  service.dropSockets();
  await page.reload();
  await openChat(page);
  await expectMessages([page], ["Anna: See you at the harbour"]);
  await say(page, "I'm late");
  await expect.poll(() => countRecords(page, "outbox")).toBe(1);
  await page.reload();
  await openChat(page);
  await expectMessages([page], ["Anna: See you at the harbour", "pending: I'm late"]);
  service.refuseSockets(false);
  await expectMessages([page], ["Anna: See you at the harbour", "Anna: I'm late"]);
});
