/*
 * Drives the chat settings dialog in browser pages against a test service, and checks each change
 * where it has to arrive: in the same dialog, on another member's page or in the chat list. The
 * hook fills the shared variables before a test body runs, and the helpers take a page so that
 * either user can be steered. Some steps are clicks and others are calls through service.as(user);
 * the assertions wait for pages that are already open to follow without a reload. The last test
 * leaves the settings aside and follows the words of a member who is removed while typing.
 */
import { expect, type Page } from "@playwright/test";
import { ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import type { TestService, TestUser } from "../service/testing";
import { uuidFromString } from "../src/schema/ids";
import { chatButton, openChatAs } from "./testing/app-page";
import { meetInHikes } from "./testing/hikes";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;
let chatId: Uuid;

test.beforeEach(async () => {
  // The round brackets make this an assignment to the outer variables; without them the opening
  // brace would start a block.
  ({ service, anna, boris, chatId } = await meetInHikes({ owner: "anna" }));
});
test.afterEach(() => service.stop());

/**
 * Looks in the navigation only, because a label such as "Transfer ownership" also stands on
 * buttons elsewhere in the dialog.
 */
const turnTo = (page: Page, name: string) =>
  page.getByRole("navigation").getByRole("button", { name, exact: true }).click();

/**
 * Returns a locator, which looks the dialog up anew at each use. Nothing here waits for the dialog
 * to open; the caller's first action or assertion on it does.
 */
async function openSettings(page: Page) {
  await page.getByRole("button", { name: "Chat actions" }).click();
  await page.getByRole("menuitem", { name: /settings|manage/i }).click();
  return page.getByRole("dialog", { name: "Chat settings" });
}

test("the owner names the chat, gives a role and puts somebody out", async ({ browser }) => {
  const [page, other] = await Promise.all([
    openChatAs(browser, service, anna, "Hikes"),
    openChatAs(browser, service, boris, "Hikes"),
  ]);
  // Playwright dismisses native dialogs when nobody listens, which answers a confirmation with no.
  // The listener must be in place before the click that raises one.
  page.on("dialog", (dialog) => void dialog.accept());
  const dialog = await openSettings(page);
  await dialog.getByLabel("Title", { exact: true }).fill("Long hikes");
  await dialog.getByLabel("Description", { exact: true }).fill("Every Sunday");
  // No save button is pressed after the two fills, so the title has to get from Anna's dialog to
  // Boris's open page by itself.
  await expect(other.getByText("Long hikes").first()).toBeVisible();
  // Looked at after the title has made its way round, so an update that wiped the second field
  // would show here.
  await expect(dialog.getByLabel("Description", { exact: true })).toHaveValue("Every Sunday");

  await turnTo(page, "Roles");
  await dialog.getByRole("button", { name: "Create role" }).click();
  const editor = page.getByRole("dialog", { name: "New role" });
  await editor.getByLabel("Name", { exact: true }).fill(" Trail   guide ");
  await editor.getByRole("switch", { name: "Manage invites" }).click();
  await editor.getByRole("button", { name: "Save" }).click();
  await dialog.getByRole("button", { name: "Assign to members" }).click();
  await page.getByRole("switch", { name: "Boris" }).click();
  // Waits for the switch to have turned before Escape closes what it stands in.
  await expect(page.getByRole("switch", { name: "Boris" })).toBeChecked();
  await page.keyboard.press("Escape");

  await turnTo(page, "Members");
  await expect(dialog.getByText("Trail guide")).toBeVisible();
  // The name matches as a part of a label, so several buttons may fit; a click needs a single
  // match, and last() provides it.
  await dialog.getByRole("listitem").getByRole("button", { name: "Boris" }).last().click();
  await page.getByRole("menuitem", { name: "Ban" }).click();
  await expect(dialog.getByText("1 member")).toBeVisible();
  await turnTo(page, "Banned");
  await dialog.getByRole("button", { name: "Unban" }).click();
  await expect(dialog.getByText("No banned members")).toBeVisible();
});

test("a moderator who only lets people in sees at once who comes", async ({ browser }) => {
  const [vera, lev] = await Promise.all([
    service.createUser({ name: "Vera", handle: "vera_g" }),
    service.createUser({ name: "Lev", handle: "lev_p" }),
  ]);
  const { chat, sync } = service.as(anna);
  // The role is set up through the service, before Boris opens his page, and carries this one
  // permission.
  const { role } = await chat.upsertRole({
    chatId,
    name: "Doorkeeper",
    permissions: [ChatPermission.MANAGE_INVITES],
  });
  // The id is optional in the reply's type; without one the list is empty and the call below
  // assigns no role.
  const roleIds = role?.id ? [role.id] : [];
  await chat.assignRoles({ chatId, userId: uuidFromString(boris.id), roleIds });
  const page = await openChatAs(browser, service, boris, "Hikes");
  const dialog = await openSettings(page);

  await turnTo(page, "Invite links");
  await dialog.getByRole("button", { name: "Create link" }).click();
  await page.getByLabel("Use limit").fill("1");
  await page.keyboard.press("Enter");
  await expect(dialog.getByText("0 of 1")).toBeVisible();
  // Takes the first invite that the service lists, so the link made above has to come first.
  const [link] = (await sync.getChatState({ chatId })).invites;
  // The kind is a tagged union: checking its case is what lets the compiler read the secret from
  // the value.
  const secret = link?.kind.case === "chatLink" ? link.kind.value.secret : "";
  // Vera uses the link outside any page, so Boris's open dialog has to move from "0 of 1" to "1 of
  // 1" on its own.
  await service.as(vera).invite.useChatLink({ secret });
  await expect(dialog.getByText("1 of 1")).toBeVisible();

  // The policy has to change before Lev asks, since his request belongs to this way of joining.
  await chat.updateChat({ chatId, joinPolicy: JoinPolicy.REQUEST });
  await service.as(lev).invite.requestJoin({ chatId, message: "I bring soup" });
  // The label ends in the number of requests, so turnTo with its exact name would not fit. The
  // pattern also waits for the count: "Requests 1" matches, "Requests" alone does not.
  await page
    .getByRole("navigation")
    .getByRole("button", { name: /^Requests.*1$/ })
    .click();
  await expect(dialog.getByRole("listitem")).toContainText("I bring soup");
  await dialog.getByRole("button", { name: "Accept" }).click();
  await expect(dialog.getByText("No requests yet")).toBeVisible();
  await turnTo(page, "Members");
  await expect(dialog.getByText("Lev", { exact: true })).toBeVisible();
});

test("whoever is given a chat may delete it, the old owner no more", async ({ browser }) => {
  const [page, other] = await Promise.all([
    openChatAs(browser, service, anna, "Hikes"),
    openChatAs(browser, service, boris, "Hikes"),
  ]);
  const dialog = await openSettings(page);
  await turnTo(page, "Transfer ownership");
  await dialog.getByRole("listitem").getByRole("button", { name: "Transfer ownership" }).click();
  const question = page.getByRole("alertdialog");
  await expect(question).toContainText("Boris will become the owner");
  await question.getByRole("button", { name: "Transfer ownership" }).click();
  // The question has to be gone before the dialog beneath it is judged.
  await expect(question).toHaveCount(0);
  await expect(dialog.getByRole("button", { name: "Delete chat" })).toHaveCount(0);
  await page.keyboard.press("Escape");
  // Giving the chat away must not remove Anna from it: it is still in her list.
  await expect(chatButton(page, "Hikes")).toBeVisible();

  // Boris's page was opened before the transfer, so it must have learnt of his new right while it
  // was open.
  const own = await openSettings(other);
  await turnTo(other, "Delete chat");
  await own.getByRole("button", { name: "Delete", exact: true }).click();
  await expect(own).toHaveCount(0);
  for (const left of [page, other]) await expect(chatButton(left, "Hikes")).toHaveCount(0);
});

test("whoever is put out while they write keeps their words", async ({ browser }) => {
  const page = await openChatAs(browser, service, boris, "Hikes");
  const composer = page.getByRole("textbox", { name: "Write a message" });
  await composer.fill("An hour's work");
  // Its draft is at the service by then, and goes with the chat.
  await expect.poll(() => service.calls(TimelineService.method.setDraft).length).toBe(1);
  // The focus is still in the composer after fill. These words come after the first setDraft call,
  // so the page has to keep them itself if the removal overtakes the next draft.
  await page.keyboard.type(", and more");
  await service.as(anna).chat.kickParticipant({ chatId, userId: uuidFromString(boris.id) });
  // Takes the page as an argument because the same offer is later expected on a second device.
  const offerOn = (device: Page) =>
    device.locator("[data-sonner-toast]").filter({ hasText: "An hour's work" });
  // Both filters must hold, so an offer with only the earlier draft, "An hour's work", is not
  // enough.
  const offer = offerOn(page).filter({ hasText: "and more" });
  await expect(offer.getByRole("button", { name: "Copy text" })).toBeVisible();

  await service.as(boris).chat.joinChat({ chatId });
  await chatButton(page, "Hikes").click();
  // The locator is evaluated again here, so it finds the composer that is shown after Boris has
  // come back.
  await expect(composer).toHaveText("An hour's work, and more");
  await expect(offer).toBeHidden();

  // The same words as a draft, on a device that has just begun.
  await expect.poll(() => service.calls(TimelineService.method.setDraft).length).toBe(2);
  // Nothing was typed on this device, so the text in its composer has to come from the stored
  // draft.
  const other = await openChatAs(browser, service, boris, "Hikes");
  await expect(other.getByRole("textbox", { name: "Write a message" })).toHaveText(
    /An hour's work/,
  );
  await service.as(anna).chat.kickParticipant({ chatId, userId: uuidFromString(boris.id) });
  await expect(offerOn(other)).toBeVisible();
});
