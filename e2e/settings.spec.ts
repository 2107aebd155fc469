import AxeBuilder from "@axe-core/playwright";
import { type BrowserContext, devices, expect, type Page } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { UserService } from "@proto/ulmera/v1/rpc/user_pb";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { startTestService, type TestService, type TestUser } from "../service/testing";
import { storeFile } from "./testing/stored-file";
import { test } from "./testing/test";

let service: TestService;
let anna: TestUser;

test.use({ locale: "en-GB", contextOptions: { reducedMotion: "reduce" } });
test.beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
});
test.afterEach(() => service.stop());

async function openPage(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.goto(service.url);
  return page;
}

async function signIn(page: Page, { email, password }: TestUser): Promise<void> {
  await page.getByRole("textbox").first().fill(email);
  await page.locator("input[type=password]").fill(password);
  await page.keyboard.press("Enter");
  await page.waitForURL(/#\/app/);
}

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/** Texts that can't be read, controls without a name and the like. */
async function expectAccessible(page: Page): Promise<void> {
  const { violations } = await new AxeBuilder({ page })
    .setLegacyMode() // the page has no frames, and this way takes a quarter of the time
    .include('[role="dialog"]')
    .analyze();
  const serious = violations.filter(({ impact }) => /serious|critical/.test(impact ?? ""));
  expect(serious.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
}

test("a new user chooses a name and a handle that nobody else was quicker to take", async ({
  context,
}) => {
  const nora = await service.createUser({ name: "nora" });
  const request = { kind: ChatKind.GROUP, title: "Orchard" };
  const { chat } = await service.as(anna).chat.createChat(request);
  const { invite } = await service.as(anna).invite.createChatLink({ chatId: chat?.id });
  const secret = invite?.kind.case === "chatLink" ? invite.kind.value.secret : "";
  const page = await openPage(context);
  await page.goto(`${service.url}join/${secret}`);
  await signIn(page, nora);
  const welcome = page.getByRole("dialog", { name: "Welcome to Ulmera" });
  const [name, handle] = [
    welcome.getByLabel("Name *", { exact: true }),
    welcome.getByLabel("Username"),
  ];
  await expect(name).toBeFocused();
  // The invitation waits until it is known who accepts it.
  await expect(page.locator("[role=dialog]")).toHaveCount(1);
  await name.fill("  Nora \t  Lindt ");
  await handle.fill("@anna");
  await expect(welcome.getByText("This username is already taken.")).toBeVisible();
  await expect(button(page, "Get started")).toBeDisabled();
  await page.keyboard.press("Escape");
  await page.mouse.click(5, 5);

  await handle.fill("lindt");
  await expect(welcome.getByText("Username is available.")).toBeVisible();
  await expectAccessible(page);
  await service.as(anna).user.setHandle({ handle: "lindt" });
  await page.keyboard.press("Enter");
  await expect(welcome.getByText("This username is already taken.")).toBeVisible();
  await expect(handle).toHaveValue("lindt");

  await handle.fill("nora_l");
  await button(page, "Get started").click();
  await expect(welcome).toBeHidden();
  await expect(page.getByRole("dialog", { name: "Open a link" })).toContainText("Orchard");
  const { owner } = await service.as(anna).user.resolveHandle({ handle: "nora_l" });
  expect(owner.value).toMatchObject({ displayName: "Nora Lindt" });
  await page.reload();
  await expect(page.getByText("Nora Lindt")).toBeVisible();
  await expect(welcome).toBeHidden();
});

test("the look is chosen by keyboard, stays over a reload and shows in other tabs", async ({
  context,
}) => {
  const page = await openPage(context);
  const other = await openPage(context);
  await signIn(page, anna);
  await button(page, "Settings").focus();
  await page.keyboard.press("Enter");
  await expect(button(page, "Appearance")).toBeFocused();
  await expectAccessible(page);

  // One stop for Tab, and the arrow keys from there.
  const theme = (name: string) => page.getByRole("radio", { name, exact: true });
  await theme("Klukva").click();
  await page.keyboard.press("ArrowRight");
  await expect(theme("Mint")).toBeChecked();
  await page.getByRole("slider", { name: "Text size" }).focus();
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("ArrowRight");
  await expect(page.getByText("110%")).toBeVisible();
  await button(page, "RU").focus();
  await page.keyboard.press("Enter");
  await expect(page.getByRole("dialog", { name: "Настройки" })).toBeVisible();
  await expect
    .poll(() =>
      service.calls(UserService.method.updateSettings).map(({ request }) => request.locale),
    )
    .toEqual(["ru"]);
  await page.keyboard.press("Escape");
  await expect(page.getByRole("dialog")).toBeHidden();
  await expect(button(page, "Настройки")).toBeFocused();

  const look = (tab: Page) =>
    tab.evaluate(() => [
      document.documentElement.className,
      document.documentElement.style.getPropertyValue("--text-scale"),
    ]);
  expect(await look(other)).toEqual(["theme-mint", "1.1"]);
  await page.reload();
  expect(await look(page)).toEqual(["theme-mint", "1.1"]);
  await expect(page.locator("html")).toHaveAttribute("lang", "ru");
});

test("what is set in one browser holds in the user's other one, and no page undoes another", async ({
  browser,
}) => {
  const boris = await service.createUser({ name: "Boris", handle: "boris" });
  await service.as(anna).user.blockUser({ userId: uuidFromString(boris.id) });
  const open = async () => {
    const page = await openPage(
      await browser.newContext({ locale: "en-GB", reducedMotion: "reduce" }),
    );
    await signIn(page, anna);
    await button(page, "Settings").click();
    return page;
  };
  const [page, other] = [await open(), await open()];
  const show = async (name: string) => {
    for (const one of [page, other]) await button(one, name).click();
  };
  const toggle = (one: Page, name: string | RegExp) => one.getByRole("switch", { name });
  const strip = (one: Page, name: string) => one.getByRole("group", { name }).getByRole("button");

  await button(page, "Left").click();
  await toggle(page, "Show archive").click();
  await expect(button(other, "Left")).toHaveAttribute("aria-pressed", "true");
  await expect(toggle(other, "Show archive")).not.toBeChecked();

  await show("Hotkeys");
  const search = (one: Page) => one.getByRole("textbox", { name: "Shortcut for Search" });
  await search(page).click();
  await page.keyboard.press("Alt+K");
  await expect(search(other)).toHaveValue("Alt+K");
  await page.keyboard.press("Escape");
  await expect(search(page)).toBeFocused();
  await page.keyboard.press("Tab");
  await expect(button(page, "Reset").first()).toBeFocused();
  await expect(search(page)).toHaveValue("Alt+K");
  await expectAccessible(page);

  await show("Privacy");
  await strip(page, "Who can call me").filter({ hasText: "Contacts" }).click();
  await expect(strip(other, "Who can call me").filter({ hasText: "Contacts" })).toHaveAttribute(
    "aria-pressed",
    "true",
  );
  await expectAccessible(page);
  await button(page, "Unblock").click();
  await expect(other.getByText("No blocked users")).toBeVisible();

  await show("Notifications");
  await toggle(page, "Mentions").click();
  await toggle(page, "Invites").click();
  await expect(toggle(other, "Mentions")).toBeChecked();
  await expect(toggle(other, "Invites")).toBeChecked();

  await show("Chat Folders");
  await page.getByRole("textbox", { name: "Folder name" }).fill(" Work ");
  await page.keyboard.press("Enter");
  await expect(other.getByText("0 chats")).toBeVisible();
  await button(other, "Delete").click();
  await button(other, "Delete").click();
  await expect(page.getByText("No folders yet")).toBeVisible();

  await show("Appearance");
  await expect(button(other, "Left")).toHaveAttribute("aria-pressed", "true");
  await expect(toggle(other, "Show contacts")).toBeChecked();
  await show("Hotkeys");
  await expect(search(other)).toHaveValue("Alt+K");
});

test("people change their own profile, and others see it", async ({ context }) => {
  const page = await openPage(context);
  await signIn(page, anna);
  await page.getByText("Anna", { exact: true }).click();
  const card = page.getByRole("dialog");
  await button(page, "Edit profile").click();
  await expect(card.getByLabel("Name", { exact: true })).toBeFocused();
  await card.getByLabel("Name", { exact: true }).fill("Anna  Lindt");
  await card.getByLabel("Username").fill("lindt");
  await card.getByLabel("Bio").fill("Walks far");
  await expect(card.getByText("Username is available.")).toBeVisible();
  await card.getByRole("textbox", { name: "Custom status" }).fill("Away");
  await expectAccessible(page);
  await page.keyboard.press("Enter");
  await expect(page.getByText("Profile saved")).toBeVisible();
  await expect(card.getByText("@lindt")).toBeVisible();
  await expect(card.getByText("online")).toBeVisible();
  await expectAccessible(page);
  const boris = await service.createUser({ name: "Boris", handle: "boris" });
  await expect(async () => {
    const { owner } = await service.as(boris).user.resolveHandle({ handle: "lindt" });
    expect(owner.value).toMatchObject({
      displayName: "Anna Lindt",
      bio: "Walks far",
      statusText: "Away",
    });
  }).toPass();
});

test("what somebody shared is found in their profile, and leads to the chat", async ({
  context,
}) => {
  const boris = await service.createUser({ name: "Boris", handle: "boris" });
  const map = { fileName: "map.txt", mime: "text/plain" };
  await service.as(boris).timeline.sendMessage({
    target: { to: { case: "userId", value: uuidFromString(anna.id) } },
    randomId: uuidFromString(randomUuid()),
    files: [await storeFile(service, boris, Buffer.from("left, then right"), map)],
  });
  const page = await openPage(context);
  await signIn(page, anna);
  await button(page, "Boris").first().click();
  const card = page.getByRole("dialog");
  await expect(card).toBeVisible();
  await expectAccessible(page);
  await button(page, "Files").click();
  await card.getByText("map.txt").click();
  await expect(card).toBeHidden();
  await expect(page.locator("[data-message-list]").getByText("map.txt")).toBeVisible();
});

test("a bot's token is shown once, and its commands are kept", async ({ context }) => {
  const page = await openPage(context);
  await signIn(page, anna);
  await button(page, "Settings").click();
  await button(page, "My bots").click();
  await expect(page.getByText("You have no bots yet.")).toBeVisible();
  await button(page, "Create bot").click();
  const form = page.getByRole("dialog", { name: "Create bot" });
  await form.getByLabel("Name", { exact: true }).fill("Tides");
  await form.getByLabel("Username").fill("@tide_bot");
  await page.keyboard.press("Enter");
  const secret = page.getByRole("dialog", { name: "Bot token" });
  await expect(secret.getByRole("button", { name: "Copy token" })).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press("Escape");
  await expect(secret).toBeHidden();

  await button(page, "Bot settings: name, bio and slash commands.").click();
  await button(page, "Add command").click();
  await page.getByRole("textbox", { name: "command", exact: true }).fill(" Tide ");
  await button(page, "Save Changes").click();
  await expect(page.getByText("/tide", { exact: true })).toBeVisible();
  await button(page, "Delete").click();
  await button(page, "Delete").click();
  await expect(page.getByText("You have no bots yet.")).toBeVisible();
});

test("a phone shows the list and the page one after the other", async ({ browser }) => {
  const phone = await browser.newContext({ ...devices["Pixel 7"], locale: "ru-RU" });
  const page = await openPage(phone);
  await signIn(page, anna);
  await button(page, "Назад").tap();
  await button(page, "Настройки").tap();
  await button(page, "Оформление").tap();
  const theme = page.getByRole("heading", { name: "Тема" });
  await expect(theme).toBeVisible();
  await expect(button(page, "Выйти")).toBeHidden();
  await expectAccessible(page);
  // Who turns the phone while reading a page stays there.
  const upright = page.viewportSize() ?? { width: 0, height: 0 };
  await page.setViewportSize({ width: upright.height, height: upright.width });
  await expect(button(page, "Выйти")).toBeVisible();
  await page.setViewportSize(upright);
  await expect(theme).toBeVisible();
  await page.goBack();
  await expect(theme).toBeHidden();
  await expect(button(page, "Оформление")).toBeFocused();

  await button(page, "Оформление").tap();
  await button(page, "Закрыть").tap();
  await expect(page.getByRole("dialog")).toBeHidden();
  await button(page, "Настройки").tap();
  await expect(button(page, "Оформление")).toBeVisible();
});

test("whoever signs in after somebody left doesn't find his question", async ({ context }) => {
  const page = await openPage(context);
  await signIn(page, anna);
  await button(page, "Settings").click();
  await button(page, "Sign Out").click();
  await button(page, "Cancel").click();
  await expect(page.getByRole("heading", { name: "Theme" })).toBeVisible();
  await button(page, "Sign Out").click();
  await page
    .getByRole("region", { name: "Sign Out" })
    .getByRole("button", { name: "Sign Out" })
    .click();
  await signIn(page, await service.createUser({ name: "Boris", handle: "boris" }));
  await expect(page.getByText("Boris", { exact: true })).toBeVisible();
  await expect(page.getByRole("dialog")).toBeHidden();
});
