/*
 * Runs createRouterSync on fake timers against a small model of a browser. Page plays both
 * partners: what the sync navigates to is written into `entries` a moment later and reported back
 * through onLocation, while show changes the screen and calls sync. Between steps the tests wait
 * with rest(), which outlasts the cooldown; where they wait less, they check what merges into one
 * step.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "./shell-dialogs";
import { createRouterSync, ROUTER_SYNC_COOLDOWN_MS, type RouterSync } from "./router-sync";

// The fake timers replace Date too, so advancing them also moves the clock by which the sync
// measures its cooldown.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A browser whose steps take a moment, and a screen that shows one address. */
class Page {
  entries: string[];
  /** What each entry keeps of the one below it. */
  readonly #below: (string | undefined)[] = [];
  at = 0;
  shown = "/app";
  /** How long the screen looks for an address. */
  lookupMs = 0;
  sync: RouterSync;

  constructor(url: string) {
    this.entries = [url];
    // Has to come before the report, which already calls onLocation on the sync.
    this.sync = this.#load();
    this.#report();
  }

  /**
   * The new sync has forgotten its map of the history. Only the entries and what they keep of the
   * one below survive, as in a browser.
   */
  reload(): void {
    this.shown = "/app";
    this.sync = this.#load();
    this.#report();
  }

  #load(): RouterSync {
    return createRouterSync(
      {
        // The delay lets further changes happen before the echo of a navigation arrives.
        navigate: (to, { replace, below }) => this.#later(() => this.#write(to, replace, below)),
        back: () => this.#later(() => this.move(-1)),
      },
      {
        read: () => this.shown,
        apply: async (to) => {
          if (this.lookupMs) await new Promise((resolve) => setTimeout(resolve, this.lookupMs));
          // An address with "nobody" resolves but leaves the screen as it was, so the sync has to
          // put the old address back.
          if (!to.includes("nobody")) this.shown = to;
        },
        now: Date.now,
      },
    );
  }

  /** The user changes what the screen shows. */
  show(url: string): void {
    this.shown = url;
    this.sync.sync();
  }

  /** The user goes through the history. */
  move(step: number): void {
    const next = this.at + step;
    if (next < 0 || next >= this.entries.length) return;
    this.at = next;
    this.#report();
  }

  /** The user follows a link. */
  follow(url: string): void {
    this.#write(url, false);
  }

  get url() {
    return this.entries[this.at];
  }

  #write(url: string, isReplaced: boolean, below?: string): void {
    // The index moves first, then everything from there on is cut off: at 0 of three entries, one
    // is left and the new one becomes entry 1.
    if (!isReplaced) this.entries.splice(++this.at);
    this.entries[this.at] = url;
    this.#below[this.at] = below;
    this.#report();
  }
  #report(): void {
    this.sync.onLocation(this.url ?? "", this.at, this.#below[this.at]);
  }
  #later(step: () => void): void {
    setTimeout(step, 5);
  }
}

/**
 * 500 ms: the cooldown of 400 and some room for delayed steps.
 */
const rest = () => vi.advanceTimersByTimeAsync(ROUTER_SYNC_COOLDOWN_MS + 100);
async function open(url: string): Promise<Page> {
  const page = new Page(url);
  await rest();
  return page;
}

// The expected entries are the whole history: a link is pushed above a chat list that took its
// place, while the list itself gets nothing behind it.
test.each([
  ["/chat/5", ["/chats", "/chat/5"]],
  ["/app", ["/chats", "/app"]],
  ["/chats", ["/chats"]],
])("a page opened at %s has the chat list behind it", async (url, expected) => {
  const page = await open(url);
  expect([page.entries, page.shown]).toEqual([expected, url]);
});

test("what the user opens is a step, and what he closes is a step back", async () => {
  const page = await open("/chats");
  page.show("/chat/5");
  await rest();
  page.show("/chat/5?settings");
  await rest();
  page.show("/chat/5?settings=privacy");
  await rest();
  expect(page.entries).toEqual(["/chats", "/chat/5", "/chat/5?settings=privacy"]);
  // The entry below already holds this address, so the sync goes back to index 1 instead of
  // pushing a third step.
  page.show("/chat/5");
  await rest();
  expect([page.url, page.at]).toEqual(["/chat/5", 1]);
  page.move(-1);
  await rest();
  expect(page.shown).toBe("/chats");
});

test("what is closed after a reload is a step back too", async () => {
  const page = await open("/chats");
  for (const url of ["/chat/5", "/chat/5?settings", "/chat/5?settings=privacy"]) {
    page.show(url);
    await rest();
  }
  // At index 2 the fresh sync learns only from the entry itself that "/chat/5" lies below. Without
  // that, closing the settings would not be a step back.
  page.reload();
  await rest();
  page.show("/chat/5");
  await rest();
  expect([page.url, page.at]).toEqual(["/chat/5", 1]);
});

test("what made a chat isn't found again behind it", async () => {
  const page = await open("/chats");
  for (const url of ["/chats?new=private", "/chats?new=group", "/chat/5"]) {
    page.show(url);
    await rest();
  }
  expect(page.entries).toEqual(["/chats", "/chat/5"]);
});

test("an address that was written over a layer stays when the layer is left", async () => {
  const page = await open("/chats");
  page.show("/chats?settings");
  await rest();
  page.show("/chats");
  page.entries[page.at] = "/chats?settings";
  await rest();
  // The uncovered address differs from the one the sync holds and no echo is awaited, so "/chats"
  // is written over it.
  page.sync.onUncovered("/chats?settings");
  await rest();
  expect([page.url, page.shown]).toEqual(["/chats", "/chats"]);
});

test("what follows at once belongs to the same step", async () => {
  const page = await open("/chats");
  page.show("/chat/5");
  // 100 ms is well within the cooldown that the push began, so the panel replaces the entry.
  await vi.advanceTimersByTimeAsync(100);
  page.show("/chat/5?panel=info");
  await rest();
  expect(page.entries).toEqual(["/chats", "/chat/5?panel=info"]);
});

test("whoever opens a chat right after Back finds the list behind it", async () => {
  const page = await open("/chats");
  page.show("/chat/5");
  await rest();
  page.move(-1);
  // Half of the cooldown after Back is still to run. Without the press, "/chat/7" would replace
  // "/chats" at index 0.
  await vi.advanceTimersByTimeAsync(ROUTER_SYNC_COOLDOWN_MS / 2);
  page.sync.onPress();
  page.show("/chat/7");
  await rest();
  expect(page.entries).toEqual(["/chats", "/chat/7"]);
});

test("a link stays in the address while it is looked up, and goes when it leads nowhere", async () => {
  const page = await open("/chats");
  page.lookupMs = 3000;
  page.follow("/@team");
  // The screen still shows "/chats", which the sync noted when the lookup began, so this call must
  // not write it over the link.
  page.sync.sync();
  await rest();
  expect(page.url).toBe("/@team");
  await vi.advanceTimersByTimeAsync(3000);
  expect([page.url, page.shown]).toEqual(["/@team", "/@team"]);
  page.follow("/@nobody");
  await vi.advanceTimersByTimeAsync(4000);
  expect([page.url, page.shown]).toEqual(["/@team", "/@team"]);
});

test("address and screen end up alike whatever the user does", async () => {
  const urls = [
    "/app",
    "/chats",
    "/chat/1",
    "/chat/2",
    "/chat/1?settings",
    "/chat/1?panel=info",
    "/@nobody",
  ];
  // The seed determines the whole run, and it is part of the compared text, so a failure names the
  // run to repeat.
  for (let seed = 1; seed <= 300; seed++) {
    let state = seed;
    const random = (below: number) => {
      state = (state * 48271) % 2147483647;
      return state % below;
    };
    const page = new Page(urls[random(urls.length)] ?? "");
    for (let step = 0; step < 30; step++) {
      page.lookupMs = random(3) * 20;
      const url = urls[random(urls.length)] ?? "";
      const actions = [
        () => page.show(url),
        () => page.show(url),
        () => page.move(-1),
        () => page.move(1),
        () => page.follow(url),
      ];
      actions[random(actions.length)]?.();
      // The waits end before a delayed step, during a lookup, within the cooldown or after it, so
      // actions also meet unfinished ones.
      await vi.advanceTimersByTimeAsync([0, 3, 10, 100, 500][random(5)] ?? 0);
    }
    await rest();
    expect(`seed ${seed}: ${page.url}`).toBe(`seed ${seed}: ${page.shown}`);
  }
});
