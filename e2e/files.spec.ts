import { readFile } from "node:fs/promises";
import { expect, type Page, test } from "@playwright/test";
import { startTestService, type TestService, type TestUser } from "../service/testing";

let service: TestService;
/** Addresses of files that the page fetched. */
let fetched: string[];

test.beforeEach(async ({ page }) => {
  service = await startTestService({ pages: "dev" });
  fetched = [];
  page.on("request", (request) => {
    if (request.url().includes("/__media/file/")) fetched.push(request.url());
  });
  await page.goto(new URL("dev/files.html", service.url).href);
});
test.afterEach(() => service.stop());

async function signIn(page: Page, { email, password }: TestUser) {
  await expect(page.getByRole("heading")).toHaveText("Signed out");
  await page.evaluate((person) => filesPage.iamClient.flow.start({ kind: "signin", ...person }), {
    email,
    password,
  });
  await expect(page.getByRole("heading")).toHaveText(`Files of ${email}`);
}

const upload = (page: Page, name: string, mimeType: string, buffer: Buffer) =>
  page.getByLabel("Upload").setInputFiles({ name, mimeType, buffer });

const pixel = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

test("a picture is fetched once, and leaves with its user", async ({ page }) => {
  const anna = await service.createUser({ name: "Anna" });
  const bob = await service.createUser({ name: "Bob" });
  const picture = page.getByRole("img", { name: "pixel.png" });
  const expectPicture = async () => {
    await upload(page, "pixel.png", "image/png", pixel);
    await expect(picture).toHaveJSProperty("naturalWidth", 1);
  };
  await signIn(page, anna);
  await expectPicture();
  await page.reload();
  await expectPicture();
  expect(fetched).toHaveLength(1);

  const address = await picture.getAttribute("src");
  await page.evaluate(() => filesPage.iamClient.auth.signOut());
  await expect.poll(() => page.evaluate(() => caches.keys())).toEqual([]);
  const isGone = (url: string | null) =>
    fetch(String(url)).then(
      () => false,
      () => true,
    );
  expect(await page.evaluate(isGone, address)).toBe(true);

  await signIn(page, bob);
  await expectPicture();
  expect(fetched).toHaveLength(2);
});

test("a file is saved where the user chose, or by the browser", async ({ page }) => {
  await signIn(page, await service.createUser({ name: "Anna" }));
  const content = Buffer.alloc(1024 * 1024, "content ");
  await upload(page, "report.txt", "text/plain", content);
  const row = page.getByRole("listitem").filter({ has: page.getByRole("button") });
  const transfer = page.getByLabel("Transfers").getByRole("listitem");
  const size = content.length;

  // Files of the page's own stand in for those that only a person can choose.
  await page.evaluate(() => {
    globalThis.showSaveFilePicker = async ({ suggestedName }) =>
      (await navigator.storage.getDirectory()).getFileHandle(suggestedName, { create: true });
  });
  const savedSize = () =>
    page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory();
      return (await (await folder.getFileHandle("report.txt")).getFile()).size;
    });
  service.media({ slow: 500 });
  await row.getByRole("button", { name: "Save" }).click();
  await expect(transfer).toHaveText(/^save report.txt: active, [1-9]/);
  await row.getByRole("button", { name: "Cancel" }).click();
  await expect(transfer).toHaveText(/^save report.txt: canceled/);
  expect(await savedSize()).toBe(0);
  service.media({ slow: 0 });
  await row.getByRole("button", { name: "Save" }).click();
  await expect(transfer).toHaveText(`save report.txt: done, ${size} of ${size}`);
  expect(await savedSize()).toBe(size);

  await page.evaluate(() => {
    globalThis.showSaveFilePicker = undefined;
  });
  const download = page.waitForEvent("download");
  await row.getByRole("button", { name: "Save" }).click();
  expect((await download).suggestedFilename()).toBe("report.txt");
  expect(content.equals(await readFile(await (await download).path()))).toBe(true);
});
