/*
 * Builds one large group and many contacts straight in the service's tables, then times the lists
 * that show them in a browser. `press` measures two nested lists, from the click to the first
 * option drawn: "New chat", and "New Group" inside it. Both are closed again in each round, so
 * that the next one begins from the same state. The roles page is measured once and differently,
 * by the work of the main thread until it rests.
 */
import { create } from "@bufbuild/protobuf";
import { type Locator, type Page, test } from "@playwright/test";
import { ChatKind, ChatRoleSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { ContactSchema } from "@proto/ulmera/v1/domain/user_pb";
import { desktop, openChatAs } from "../e2e/testing/app-page";
import { getIn, makeChat } from "../service/chats/membership";
import { idOf, idsOf, idText } from "../service/core/ids";
import { makeUser } from "../service/people/new-user";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { rest } from "./page-work";
import { report } from "./report";

/* What the lists of people cost whoever knows 2,000 and administers a group of 5,000. */

const CONTACTS = 2000;
const MEMBERS = 5000;
const ROLES = 8;
const RUNS = 5;

function fill(service: TestService, { id: userId }: TestUser): void {
  // One transaction for everything. The user owns the group, and each person made below joins it.
  service.engine.transact((tx) => {
    const chat = makeChat(tx, { kind: ChatKind.GROUP, title: "Town", ownerUserId: idOf(userId) });
    const roleIds = Array.from({ length: ROLES }, (_, index) => {
      const id = tx.newId();
      const role = create(ChatRoleSchema, { id: idOf(id), name: `Role ${index}` });
      tx.tables.roles.put(role, idText(chat.id));
      return id;
    });
    getIn(tx, chat, userId);
    for (let index = 0; index < MEMBERS; index++) {
      const { id } = makeUser(tx, tx.newId(), { displayName: `Person ${index}` });
      getIn(tx, chat, idText(id));
      // Read only after `getIn`, which puts the person into the chat; the record is then stored
      // again with its roles.
      const member = tx.tables.participants.get(idText(chat.id), idText(id));
      // All hold the first role, and one in ten another one.
      const held = roleIds.filter((_, role) => role === 0 || role * 10 === index % (ROLES * 10));
      if (member) tx.tables.participants.put({ ...member, roleIds: idsOf(held) });
      // The first 2000 of the members are the user's contacts as well.
      if (index < CONTACTS) {
        tx.tables.contacts.put(create(ContactSchema, { contactUserId: id }), userId);
      }
    }
  });
}

/** Milliseconds from the press until people to choose from are drawn. */
async function press(page: Page, button: Locator): Promise<number> {
  // Sets the listener before the click and returns without waiting for it. The global `opened` is
  // declared in first-chat.bench.ts.
  await page.evaluate(() => {
    globalThis.opened = new Promise((resolve) => {
      const look = (pressedAt: number) => {
        const isThere = document.querySelector("[role=listbox] [role=option]");
        requestAnimationFrame((now) => (isThere ? resolve(now - pressedAt) : look(pressedAt)));
      };
      // Looks only from the next frame on. When "New Group" is pressed, itself an option of the
      // open list, options are already there at the click and would be taken for the new ones. The
      // time still counts from the click.
      const begin = ({ timeStamp }: MouseEvent) => requestAnimationFrame(() => look(timeStamp));
      addEventListener("click", begin, { capture: true, once: true });
    });
  });
  await button.click();
  return page.evaluate(() => opened);
}

test("people in their thousands", async ({ browser }) => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  fill(service, anna);
  const page = await openChatAs(browser, service, anna, "Town", {
    ...desktop,
    reducedMotion: "reduce",
  });
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });

  const [chat, group]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run++) {
    // What the last round left to do must not fall into this one.
    await rest(session);
    chat.push(await press(page, page.getByRole("button", { name: "New chat" })));
    await rest(session);
    // This option exists only while the list opened by the press before it is shown.
    group.push(await press(page, page.getByRole("option", { name: "New Group" })));
    // Closes from the inside out: first "New Group", then "New chat" beneath it.
    await page.getByRole("region", { name: "New Group" }).getByRole("combobox").press("Escape");
    await page.getByRole("region", { name: "New chat" }).getByRole("combobox").press("Escape");
  }
  report(`"New chat" with ${CONTACTS} contacts`, "ms", chat);
  report(`"New group" with them`, "ms", group);

  await page.getByRole("button", { name: "Chat actions" }).click();
  await page.getByRole("menuitem", { name: /settings|manage/i }).click();
  // Read before the click and again at rest, so drawing the page and whatever follows it count,
  // while idle waiting doesn't.
  const before = await rest(session);
  await page.getByRole("navigation").getByRole("button", { name: "Roles", exact: true }).click();
  const work = (await rest(session)) - before;
  report(`"Roles" of a group of ${MEMBERS}, the page's work`, "ms", [work]);
  await page.context().close();
  await service.stop();
});
