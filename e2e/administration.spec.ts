import { expect, type Page } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { openChatAs } from "./testing/app-page";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;
let boris: TestUser;

test.beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna_l" });
  boris = await service.createUser({ name: "Boris", handle: "boris_k" });
  const { chat } = await service.as(anna).chat.createChat({
    kind: ChatKind.GROUP,
    title: "Hikes",
    handle: "our_hikes",
  });
  await service.as(boris).chat.joinChat({ chatId: chat?.id });
});
test.afterEach(() => service.stop());

const turnTo = (page: Page, name: string) =>
  page.getByRole("navigation").getByRole("button", { name, exact: true }).click();

test("the owner names the chat, gives a role and puts somebody out", async ({ browser }) => {
  const [page, other] = await Promise.all([
    openChatAs(browser, service, anna, "Hikes"),
    openChatAs(browser, service, boris, "Hikes"),
  ]);
  page.on("dialog", (dialog) => void dialog.accept());
  await page.getByRole("button", { name: "Chat actions" }).click();
  await page.getByRole("menuitem", { name: /settings|manage/i }).click();

  const dialog = page.getByRole("dialog", { name: "Chat settings" });
  await dialog.getByLabel("Title", { exact: true }).fill("Long hikes");
  await dialog.getByLabel("Description", { exact: true }).fill("Every Sunday");
  await expect(other.getByText("Long hikes").first()).toBeVisible();
  await expect(dialog.getByLabel("Description", { exact: true })).toHaveValue("Every Sunday");

  await turnTo(page, "Roles");
  await dialog.getByRole("button", { name: "Create role" }).click();
  const editor = page.getByRole("dialog", { name: "New role" });
  await editor.getByLabel("Name", { exact: true }).fill(" Trail   guide ");
  await editor.getByRole("switch", { name: "Manage invites" }).click();
  await editor.getByRole("button", { name: "Save" }).click();
  await dialog.getByRole("button", { name: "Assign to members" }).click();
  await page.getByRole("switch", { name: "Boris" }).click();
  await expect(page.getByRole("switch", { name: "Boris" })).toBeChecked();
  await page.keyboard.press("Escape");

  await turnTo(page, "Members");
  await expect(dialog.getByText("Trail guide")).toBeVisible();
  await dialog.getByRole("listitem").getByRole("button", { name: "Boris" }).last().click();
  await page.getByRole("menuitem", { name: "Ban" }).click();
  await expect(dialog.getByText("1 members")).toBeVisible();
  await turnTo(page, "Banned");
  await dialog.getByRole("button", { name: "Unban" }).click();
  await expect(dialog.getByText("No banned members")).toBeVisible();
});
