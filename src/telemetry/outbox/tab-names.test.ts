// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { beforeEach, expect, test, vi } from "vitest";
import { createTabErrorOutboxNames, parseTabErrorOutboxState } from "./tab-names";

/** Locks as tabs share them; each is held until its work ends. */
const held = new Set<string>();
/**
 * Ignores the options and acts as if ifAvailable were set: a taken name gets null at once instead
 * of queueing.
 */
const locks = {
  async request(name: string, _options: object, work: (lock: object | null) => unknown) {
    if (held.has(name)) return work(null);
    held.add(name);
    try {
      // Waiting here keeps the name held until the work's promise settles, as real locks do.
      return await work({ name });
    } finally {
      held.delete(name);
    }
  },
};
const onError = vi.fn();
beforeEach(() => {
  // Configurable, so that the next test can define it again without a TypeError.
  Object.defineProperty(navigator, "locks", { value: locks, configurable: true });
  // Some tests end with a tab still open, whose lock would otherwise stay held.
  held.clear();
  localStorage.clear();
  sessionStorage.clear();
  onError.mockClear();
});
/**
 * Each call plays one page load; loads within a test share both storages and the locks.
 */
const load = () => createTabErrorOutboxNames(onError);

test("a reloaded tab finds its outbox again, and gives up the one of its start", async () => {
  const first = await load();
  const name = first.select("anna");
  expect(first.select("anna")).toBe(name);
  await first.close();

  const second = await load();
  // Selecting an account dropped the bootstrap name from the record, so this load had to make a
  // new one.
  expect(second.initialName).not.toBe(name);
  expect(second.select("anna")).toBe(name);
  expect(
    parseTabErrorOutboxState(sessionStorage.getItem("ulmera.telemetry.outbox.v1")),
  ).toMatchObject({
    active: { account: "anna", name },
    retired: expect.arrayContaining([second.initialName]),
  });
  // A name in the keep set stays retired; without it, the next cleanup deletes the database and
  // drops the name.
  await second.cleanup(new Set([second.initialName]));
  expect(sessionStorage.getItem("ulmera.telemetry.outbox.v1")).toContain(second.initialName);
  await second.cleanup(new Set());
  expect(sessionStorage.getItem("ulmera.telemetry.outbox.v1")).not.toContain(second.initialName);
  expect(second.select("boris")).not.toBe(name);
  await second.close();
  expect(onError).not.toHaveBeenCalled();
});

test("a tab that is signed out goes on with its outbox", async () => {
  const first = await load();
  expect(first.select(null)).toBe(first.initialName);
  await first.close();
  const second = await load();
  // With null as the saved account, the active name becomes the initial one again.
  expect(second.initialName).toBe(first.initialName);
  expect(second.select(null)).toBe(first.initialName);
});

test("a duplicated tab is one of its own, and takes over only what closed tabs have left", async () => {
  const first = await load();
  const name = first.select("anna");
  // The record comes along, the lock doesn't.
  const copy = await load();
  // The first 50 characters are the 14 of the prefix and the 36 of the tab's id.
  expect(copy.initialName.slice(0, 50)).not.toBe(first.initialName.slice(0, 50));
  copy.select("anna");
  expect(await copy.recover("anna")).toEqual([]);

  await first.close();
  expect(await copy.recover("boris")).toEqual([]);
  const [orphan] = await copy.recover("anna");
  expect(orphan?.name).toBe(name);
  // The orphan still holds the closed tab's lock, so it can't be adopted twice.
  expect(await copy.recover("anna")).toEqual([]);
  // False lets the lock go but keeps the record, so it can be recovered once more; true removes
  // both databases and record.
  await orphan?.close(false);
  const [again] = await copy.recover("anna");
  await again?.close(true);
  expect(await copy.recover("anna")).toEqual([]);

  // Where nobody had signed in, anybody sends what is left.
  sessionStorage.clear();
  const nobodys = await load();
  await nobodys.close();
  // Its record has no active account, only the bootstrap name, and that matches whoever asks.
  expect((await copy.recover("anna")).map(({ name }) => name)).toEqual([nobodys.initialName]);
});

test("records of others' names, or of none, are not trusted", () => {
  const tab = "0af76519-16cd-43dd-8448-eb211c80319c";
  const other = "1bf76519-16cd-43dd-8448-eb211c80319c";
  const name = `ulmera-errors-${tab}-${other}`;
  // In turn: another tab's prefix, 88 characters instead of 87, upper case, and no string at all.
  const wrong = [`ulmera-errors-${other}-${tab}`, `${name}0`, name.toUpperCase(), 5];
  const parse = (state: object) => parseTabErrorOutboxState(JSON.stringify(state));
  expect(
    parse({ tab, active: { account: null, name }, bootstrap: name, retired: [name, ...wrong] }),
  ).toEqual({
    tab,
    active: { account: null, name },
    bootstrap: name,
    retired: [name],
  });
  // Bad parts are dropped one by one while the tab survives; only a bad tab id voids the whole
  // record.
  expect(parse({ tab, active: { account: 5, name }, bootstrap: wrong[0] })).toEqual({
    tab,
    retired: [],
  });
  expect(parse({ tab: "x" })).toBeNull();
  expect(parseTabErrorOutboxState(null)).toBeNull();
});
