import { type BrowserContext, expect, type Page, test } from "@playwright/test";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import {
  countRecords,
  expectMessages,
  openChat,
  openPage,
  readDatabases,
  say,
  signIn,
} from "./testing/client-page";

let service: TestService;
let anna: TestUser;

test.beforeEach(async () => {
  service = await startTestService({ pages: "dev" });
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  const boris = await service.createUser({ name: "Boris", handle: "boris" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const chat = (await service.as(anna).chat.createChat(group)).chat as Chat;
  await service.as(boris).chat.joinChat({ chatId: chat.id });
  await service.as(boris).timeline.sendMessage({
    target: { to: { case: "timelineId", value: chat.timelineId as Uuid } },
    text: { text: "See you at the harbour" },
  });
});
test.afterEach(() => service.stop());

/** Nothing but the page itself can be had; whatever else it asks for fails, or is never answered. */
async function loseService(context: BrowserContext, how: "fails" | "hangs"): Promise<void> {
  service.refuseSockets(true);
  service.dropSockets();
  await context.unrouteAll();
  await context.route("**/*", (route) => {
    const isPage = ["document", "script", "stylesheet"].includes(route.request().resourceType());
    if (isPage) return route.continue();
    if (how === "fails") return route.abort("connectionrefused");
  });
}

async function findService(context: BrowserContext): Promise<void> {
  await context.unrouteAll();
  service.refuseSockets(false);
}

/** The page was closed for longer than the access token lasts. */
const expireToken = (page: Page) =>
  page.evaluate(() => {
    const session = JSON.parse(localStorage.getItem("iam.session") ?? "");
    localStorage.setItem("iam.session", JSON.stringify({ ...session, expires_at: Date.now() }));
  });

/** A text as bytes may hold it: in both encodings, and within base64 at each of its three places. */
function formsOf(text: string): string[] {
  const base64 = ["", "-", "--"].map((before) => {
    const whole = Buffer.from(before + text).toString("base64");
    // The characters at both ends also depend on what stands beside the text.
    return whole.slice(
      Math.ceil((before.length * 4) / 3),
      Math.floor(((before + text).length * 4) / 3),
    );
  });
  return [text, Buffer.from(text, "utf16le").toString("latin1"), ...base64];
}

test("without the service everything last seen is there, and what is written waits", async ({
  context,
}) => {
  const page = await openPage(context, service);
  await signIn(page, anna);
  await openChat(page);
  const seen = ["Boris: See you at the harbour"];
  await expectMessages([page], seen);
  await expect.poll(() => countRecords(page, "windows")).toBeGreaterThan(0);

  await loseService(context, "hangs");
  await expireToken(page);
  await page.reload();
  await openChat(page);
  await expectMessages([page], seen);
  await say(page, "I'm late");
  await expect.poll(() => countRecords(page, "outbox")).toBe(1);
  const stored = await readDatabases(page);
  for (const text of ["See you at the harbour", "I'm late", "Hikes", "Boris"]) {
    expect(formsOf(text).filter((form) => stored.includes(form))).toEqual([]);
  }

  await loseService(context, "fails");
  await page.reload();
  await openChat(page);
  await expectMessages([page], [...seen, "pending: I'm late"]);
  await findService(context);
  await expectMessages([page], [...seen, "Anna: I'm late"]);
});
