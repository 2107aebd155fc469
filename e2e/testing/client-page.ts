/*
 * Drives a bare client page the way somebody would, by labels and roles, and looks into its
 * IndexedDB from inside. Nothing is kept between calls: each function takes the page, and the page
 * itself holds who is signed in and which chat is open. The two database readers run in the
 * browser, walk through whatever databases exist there, and hand back a plain number or string,
 * which crosses to the test unharmed.
 */
import { type BrowserContext, expect, type Page } from "@playwright/test";
import type { TestService, TestUser } from "../../service/testing";

/* The bare page that shows a client's chats and messages, as somebody uses it. */

export async function openPage(context: BrowserContext, service: TestService): Promise<Page> {
  const page = await context.newPage();
  await page.goto(new URL("dev/client.html", service.url).href);
  return page;
}

export async function signIn(page: Page, { email, password }: TestUser): Promise<void> {
  await page.getByLabel("Email").fill(email);
  await page.getByLabel("Password").fill(password);
  await page.getByRole("button", { name: "Sign in" }).click();
  // The heading names the account, so this returns only once signing in has worked. Without the
  // wait, a caller's next step could still meet the form.
  await expect(page.getByRole("heading")).toHaveText(`Chats of ${email}`);
}

export const openChat = (page: Page, title = "Hikes") =>
  page.getByRole("button", { name: title }).click();
/**
 * A locator looks the list up anew at each use, so it may be made before the messages are there.
 */
export const messages = (page: Page) => page.getByLabel("Messages").getByRole("listitem");

export async function say(page: Page, text: string): Promise<void> {
  await page.getByLabel("Message", { exact: true }).fill(text);
  await page.keyboard.press("Enter");
}

export async function expectMessages(
  pages: readonly Page[],
  texts: readonly string[],
): Promise<void> {
  // Given an array, the check covers the whole list: as many items as texts, in the same order. It
  // retries until they match, so pages may catch up at their own pace.
  for (const page of pages) await expect(messages(page)).toHaveText([...texts]);
}

/** How many records lie in the databases of the page, or in their stores of this name. */
export const countRecords = (page: Page, wanted?: string) =>
  page.evaluate(async (wanted) => {
    // The requests are gathered here and read only at the end. A result is readable once its
    // request is done, and each round waits for its transaction to complete.
    const counts: IDBRequest<number>[] = [];
    for (const { name = "" } of await indexedDB.databases()) {
      const opening = indexedDB.open(name);
      await new Promise((resolve) => {
        opening.onsuccess = resolve;
      });
      const database = opening.result;
      const stores = [...database.objectStoreNames].filter((store) => store === (wanted ?? store));
      // IndexedDB throws when a transaction names no store, so a database without a wanted one is
      // passed over.
      const transaction = stores.length > 0 && database.transaction(stores);
      if (transaction) {
        counts.push(...stores.map((store) => transaction.objectStore(store).count()));
        await new Promise((resolve) => {
          transaction.oncomplete = resolve;
        });
      }
      database.close();
    }
    return counts.reduce((sum, { result }) => sum + result, 0);
  }, wanted);

/** Everything in the databases of the page, keys and values, each byte as a character. */
export const readDatabases = (page: Page) =>
  page.evaluate(async () => {
    const records: IDBRequest[] = [];
    for (const { name = "" } of await indexedDB.databases()) {
      const opening = indexedDB.open(name);
      await new Promise((resolve) => {
        opening.onsuccess = resolve;
      });
      const database = opening.result;
      const transaction = database.transaction(database.objectStoreNames);
      for (const name of database.objectStoreNames) {
        const store = transaction.objectStore(name);
        records.push(store.getAllKeys(), store.getAll());
      }
      await new Promise((resolve) => {
        transaction.oncomplete = resolve;
      });
      database.close();
    }
    // Blobs and byte arrays go in raw, since JSON would turn them into numbers or an empty object.
    // Text inside them can then be searched for in the result.
    const parts = records
      .flatMap(({ result }): unknown[] => result)
      .map((part) =>
        part instanceof Blob || part instanceof Uint8Array ? part : JSON.stringify(part),
      );
    const bytes = await new Blob(parts as BlobPart[]).arrayBuffer();
    return new TextDecoder("latin1").decode(bytes);
  });
