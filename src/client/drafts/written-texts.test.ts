/*
 * Opens several stores for one user in a single process, where each stands for another tab or for
 * the next page. They share what is on the disk and a broadcast channel, and writes go on in the
 * background, so most checks are repeated until they hold.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { randomUuid } from "@/schema/ids";
import { formattedText } from "@/text/formatted-text";
import { WrittenTexts } from "./written-texts";

/**
 * The same key for all, or a later tab couldn't read what an earlier one sealed.
 */
const keys = { getRawKey: async () => new Uint8Array(32).fill(7) };

let userId: string;
let tabs: WrittenTexts[];
async function openTab(): Promise<WrittenTexts> {
  const tab = new WrittenTexts({ userId, keys });
  tabs.push(tab);
  await tab.open();
  return tab;
}
const textAt = (tab: WrittenTexts, place: string) => tab.get(place)?.text;

beforeEach(() => {
  // A new user for each test means a database and a channel of its own.
  [userId, tabs] = [randomUuid(), []];
});
afterEach(() => {
  for (const tab of tabs) tab.close();
});

test("the next page finds the last letter, and that a text was emptied", async () => {
  const tab = await openTab();
  tab.set("other", formattedText(""));
  for (const text of ["h", "hi", "hi!"]) tab.set("chat", formattedText(text));
  tab.close();
  await vi.waitFor(async () => {
    const next = await openTab();
    expect([textAt(next, "chat"), textAt(next, "other")]).toEqual(["hi!", ""]);
  });
});

test("the next page finds a text that was sent until the message lies elsewhere", async () => {
  const tab = await openTab();
  let store = () => {};
  const isStored = new Promise<void>((resolve) => {
    store = resolve;
  });
  tab.set("chat", formattedText("hi"));
  // Memory has the empty text at once, while the disk keeps "hi" until the promise resolves.
  tab.set("chat", formattedText(""), isStored);
  expect(textAt(tab, "chat")).toBe("");
  await vi.waitFor(async () => expect(textAt(await openTab(), "chat")).toBe("hi"));
  store();
  await vi.waitFor(async () => expect(textAt(await openTab(), "chat")).toBe(""));
});

test("only the text that became a draft is forgotten, in all tabs", async () => {
  const [one, two] = [await openTab(), await openTab()];
  const saved = formattedText("saved");
  one.set("chat", saved);
  one.set("chat", formattedText("saved and more"));
  // Texts are compared by identity: the longer one has replaced this object, so nothing is
  // forgotten.
  one.forget("chat", saved);
  await vi.waitFor(() => expect(textAt(two, "chat")).toBe("saved and more"));
  two.forget("chat");
  await vi.waitFor(async () => {
    expect([textAt(one, "chat"), textAt(await openTab(), "chat")]).toEqual([undefined, undefined]);
  });
});

test("signing out leaves nothing, whatever is still being written", async () => {
  const tab = await openTab();
  tab.set("chat", formattedText("secret"));
  const wiped = tab.wipe();
  tab.set("chat", formattedText("late"));
  await wiped;
  // That nothing arrives can't be waited for, so a late write gets 50 ms to show itself.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(textAt(await openTab(), "chat")).toBeUndefined();
});
