/*
 * Runs the whole offline cache, sealing included, over an in-memory IndexedDB and checks what one
 * start leaves for the next. Each tab is a world of its own over the database of one user. A test
 * changes the world or storage of an attached tab, then looks at the raw rows or at what a newly
 * opened tab is filled with. World changes are written in the background, so most checks on them
 * poll until the expected rows are there.
 */
import { create } from "@bufbuild/protobuf";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema, ReactionSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserSchema, UserSettingsSchema } from "@proto/ulmera/v1/domain/user_pb";
import { IDBFactory, IDBKeyRange } from "fake-indexeddb";
import { beforeEach, expect, test, vi } from "vitest";
import { randomUuid } from "@/schema/ids";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { emptyWindow, refreshWindowView } from "../world/timeline-window";
import { World } from "../world/world";
import { IdbStorage } from "./idb-storage";
import type { CacheKeyProvider } from "./key-providers";
import { type CacheHandle, openOfflineCache } from "./open-offline-cache";
import { cacheLayout } from "./persisted-world";

const telemetry = new OperationTelemetry();
/**
 * Equal bytes give equal keys: tabs with `keyOf(1)` read each other's records, and `keyOf(2)`
 * can't unseal them. Without a `spare` the cache never counts as locked.
 */
const keyOf = (byte: number): CacheKeyProvider => ({
  getRawKey: async () => new Uint8Array(32).fill(byte),
});
const user = (displayName: string) => create(UserSchema, { displayName });

/** Another one for each test, whose database is empty. */
let userId: string;
beforeEach(() => {
  vi.stubGlobal("indexedDB", new IDBFactory());
  vi.stubGlobal("IDBKeyRange", IDBKeyRange);
  // `openBackend` keeps storages by name as long as the module lives, so an id used twice would
  // find the storage of an earlier test.
  userId = randomUuid();
  coreLogger.setLevel(LogLevel.Off);
});

/** A tab with its own world over the common database. */
async function openTab(keys = keyOf(1)): Promise<CacheHandle & { world: World }> {
  const world = new World();
  // This only reads. Changes to the world are noted from here on, but none is written until the
  // test calls `attach`.
  const cache = await openOfflineCache({ world, userId, keys, telemetry });
  return { ...cache, world };
}

/** What lies in the database, unsealed by nobody. */
const rawTable = (name: string) => new IdbStorage(cacheLayout(userId)).table(name);
/**
 * Works without a key, because only the values are sealed and the row keys are stored as they are.
 */
const keysIn = async (name: string) => Object.keys(await rawTable(name).getAll());

test("a reload brings back what was seen last, and nothing readable lies on the disk", async () => {
  const { world, attach } = await openTab();
  await attach();
  const message = create(MessageSchema, { msgId: 7n, text: { text: "Meet at the harbour" } });
  const window = refreshWindowView(
    {
      ...emptyWindow(),
      slices: [{ messages: [message] }],
      reactions: new Map([["7:boris", create(ReactionSchema, { msgId: 7n, emojis: ["👍"] })]]),
    },
    7n,
  );
  world.tables.users.setKey("boris", user("Boris"));
  world.tables.windows.setKey("harbour", window);
  // One more than the largest signed 64-bit integer, and far beyond what a number holds exactly,
  // so the codec has to keep the full bigint.
  world.tables.othersRead.setKey("harbour", 2n ** 63n);
  world.selfId.set("anna");
  world.settings.set(create(UserSettingsSchema));
  await vi.waitFor(async () => expect(await keysIn("windows")).toEqual(["harbour"]));
  for (const record of Object.values(await rawTable("windows").getAll())) {
    // Latin-1 turns each byte into one character, so the search misses nothing in binary data. The
    // word is part of the message text and would show up in an unsealed record.
    expect(Buffer.from(record).toString("latin1")).not.toContain("harbour");
  }

  const next = await openTab();
  expect(next.world.tables.users.get("boris")).toEqual(user("Boris"));
  expect(next.world.tables.windows.get("harbour")).toEqual(window);
  expect(next.world.tables.othersRead.get("harbour")).toBe(2n ** 63n);
  // Five records: one row each in `users`, `windows` and `othersRead`, and `selfId` and `settings`
  // in `kv`. The schema version lies in `kv` too, but isn't a part of the world and doesn't count.
  expect([next.world.selfId.get(), next.hydrated]).toEqual(["anna", 5]);

  // Both changes come before `attach` and have to reach the disk with it. A value of null and a
  // deleted row both encode to null, which removes their records.
  next.world.settings.set(null);
  next.world.tables.users.delKey("boris");
  await next.attach();
  await vi.waitFor(async () => expect((await openTab()).world.tables.users.size).toBe(0));
  expect((await openTab()).world.settings.get()).toBeNull();
});

test("a page opens its database once, however often somebody signs in", async () => {
  const open = vi.spyOn(indexedDB, "open");
  for (let time = 0; time < 3; time++) await (await openTab()).wipe();
  // Three rounds of opening and wiping for the same user get by with one connection, so `wipe` has
  // to leave the database usable.
  expect(open).toHaveBeenCalledOnce();
  open.mockRestore();
});

test("only an attached tab writes, and later also what it learned while it wasn't", async () => {
  const first = await openTab();
  const second = await openTab();
  await first.attach();
  first.world.tables.users.setKey("anna", user("Anna"));
  second.world.tables.users.setKey("boris", user("Boris"));
  await vi.waitFor(async () => expect(await keysIn("users")).toEqual(["anna"]));
  first.detach();
  first.world.tables.users.setKey("clara", user("Clara"));
  // Writes boris, noted since the second tab was opened. The version on the disk fits, so nothing
  // is wiped and anna stays. Clara came after `detach` and is missing from the list.
  await second.attach();
  await vi.waitFor(async () => expect(await keysIn("users")).toEqual(["anna", "boris"]));
});

test("rows of an emptied table don't come back, those that follow do", async () => {
  const { world, attach } = await openTab();
  await attach();
  world.tables.chats.setKey("left", create(ChatSchema));
  world.tables.chats.setKey("stays", create(ChatSchema));
  await vi.waitFor(async () => expect(await keysIn("chats")).toHaveLength(2));
  // The tables are emptied and one row is set again before any write can run. The stored result
  // has to lose `left` and still keep the newer `stays`.
  world.reset();
  world.tables.chats.setKey("stays", create(ChatSchema, { title: "Hikes" }));
  await vi.waitFor(async () => expect(await keysIn("chats")).toEqual(["stays"]));
  expect((await openTab()).world.tables.chats.get("stays")?.title).toBe("Hikes");
});

test("cursors are stored after the rows that they stand for", async () => {
  const { world, attach, cursorStorage } = await openTab();
  await attach();
  const seal = vi.spyOn(crypto.subtle, "encrypt");
  const sealed: (() => void)[] = [];
  // Holds only the first sealing, until its resolver in `sealed` is called. The inner `encrypt`
  // goes through the same spy, but the one-time replacement is used up by then, so it reaches the
  // real function.
  seal.mockImplementationOnce(async (...args) => {
    await new Promise<void>((resolve) => sealed.push(resolve));
    return crypto.subtle.encrypt(...args);
  });
  world.tables.users.setKey("boris", user("Boris"));
  const cursors = new Map([["user:", new Uint8Array([1])]]);
  await cursorStorage.save(cursors);
  cursors.set("user:", new Uint8Array([2]));
  await cursorStorage.save(cursors);
  await vi.waitFor(() => expect(sealed).toHaveLength(1));
  // An absence can't be polled for, so the cursors get 50 ms in which they could wrongly overtake
  // the row that is held back.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await keysIn("cursors")).toEqual([]);
  for (const release of sealed) release();
  // The map was saved with 1, changed and saved again with 2 while the row was waiting; the later
  // state has to win.
  expect(await cursorStorage.load()).toEqual(cursors);
  expect(await keysIn("users")).toEqual(["boris"]);
  seal.mockRestore();
});

// In the first case the version is read but differs from `SCHEMA_VERSION`. In the second it is the
// right one, but can't be unsealed, so `readVersion` gives null. Both lead to the same reset.
test.each([
  { name: "a cache of an earlier form", keys: keyOf(1), version: "1" },
  { name: "a cache sealed with another key", keys: keyOf(2), version: "2" },
])("$name is left alone until a tab may write, and then begins anew", async (next) => {
  const before = await openTab();
  await before.attach();
  before.world.tables.users.setKey("boris", user("Boris"));
  await before.storage.table("outbox").set("unsent", new Uint8Array(1));
  await before.storage.table("kv").set("schemaVersion", new TextEncoder().encode(next.version));
  const { hydrated, attach, world } = await openTab(next.keys);
  expect([hydrated, await keysIn("outbox")]).toEqual([0, ["unsent"]]);
  world.tables.users.setKey("clara", user("Clara"));
  // The reset wipes the storage before the writers resume, and marks the whole world as changed.
  // So clara, set earlier, is written afterwards, while boris and the unsent row are gone.
  await attach();
  await vi.waitFor(async () => expect(await keysIn("users")).toEqual(["clara"]));
  expect(await keysIn("outbox")).toEqual([]);
});

test("a key that can't be had now costs nothing that is stored", async () => {
  const before = await openTab();
  await before.attach();
  await before.storage.table("outbox").set("unsent", new Uint8Array(1));
  const { hydrated, attach } = await openTab({
    getRawKey: () => Promise.reject(new Error("no secret store")),
  });
  expect(hydrated).toBe(0);
  // `readVersion` passes on every error but an `UnsealError`, so `attach` fails before it gets to
  // the wipe. Opening catches the same error and merely fills nothing.
  await expect(attach()).rejects.toThrow("no secret store");
  expect(await keysIn("outbox")).toEqual(["unsent"]);
});

test("what is written while the system keeps its key back is sent once the key is there again", async () => {
  let isLocked = false;
  // `isNeeded` is asked at each opening, so a change of `isLocked` counts for the tabs opened
  // after it.
  const spare = { ...keyOf(2), isMade: true, isNeeded: async () => isLocked };
  const start = async () => {
    const tab = await openTab({ ...keyOf(1), spare });
    await tab.attach();
    return tab;
  };
  const unsentIn = async ({ storage }: CacheHandle) => [
    ...Object.keys(await storage.table("outbox").getAll()),
    ...Object.keys(await storage.blobTable("outboxBlobs").getAll()),
  ];
  const before = await start();
  await before.storage.table("outbox").set("first", new Uint8Array(1));
  before.detach();

  isLocked = true;
  const locked = await start();
  // The row `first` is sealed with the system's key and lies apart, so a locked start doesn't see
  // it.
  expect(await unsentIn(locked)).toEqual([]);
  await locked.storage.table("outbox").set("second", new Uint8Array(1));
  await locked.storage.blobTable("outboxBlobs").set("second:0", new Blob(["x"]));
  locked.detach();
  expect(await unsentIn(await start())).toEqual(["second", "second:0"]);

  isLocked = false;
  // An unlocked `attach` moves the unsent rows and blobs of the spare database over, beside
  // `first`. The next locked start therefore finds nothing.
  expect(await unsentIn(await start())).toEqual(["first", "second", "second:0"]);
  isLocked = true;
  const again = await start();
  expect(await unsentIn(again)).toEqual([]);
  // A wipe has to empty both databases, also the one whose key is locked now: `first` must not
  // return after unlocking.
  await again.wipe();
  isLocked = false;
  expect(await unsentIn(await start())).toEqual([]);
});

test("a damaged record costs only itself", async () => {
  const { world, attach, cursorStorage } = await openTab();
  await attach();
  await cursorStorage.save(new Map([["user:", new Uint8Array([1])]]));
  for (const name of ["anna", "boris", "clara"]) world.tables.users.setKey(name, user(name));
  // Everything has to be written before the records are damaged, or a late write would put a good
  // one back.
  await vi.waitFor(async () => expect(await keysIn("users")).toHaveLength(3));
  await vi.waitFor(async () => expect(await keysIn("cursors")).toHaveLength(1));
  await rawTable("users").set("anna", new Uint8Array(12));
  await rawTable("users").set("boris", new Uint8Array(80));
  // One record holds all cursors of the user, so damage to it costs the whole map, and the streams
  // have no stored place to go on from.
  await rawTable("cursors").set(`sync:cursors:${userId}`, new Uint8Array(80));
  const next = await openTab();
  expect([[...next.world.tables.users.keys()], next.cursors]).toEqual([["clara"], new Map()]);
  // The damaged rows leave the disk as well, although `next` is never attached.
  await vi.waitFor(async () => expect(await keysIn("users")).toEqual(["clara"]));
});

test("signing out empties the cache while others use it, and keeps nothing that comes later", async () => {
  const first = await openTab();
  const second = await openTab();
  await first.attach();
  first.world.tables.users.setKey("anna", user("Anna"));
  await first.storage.blobTable("outboxBlobs").set("unsent:0", new Blob(["x"]));
  await vi.waitFor(async () => expect(await keysIn("users")).toHaveLength(1));

  first.world.tables.users.setKey("boris", user("Boris"));
  // Not awaited, so this write is still under way when the wipe begins. It may come to nothing,
  // but must not reject.
  const late = first.storage.table("outbox").set("unsent", new Uint8Array(1));
  await first.wipe();
  await late;
  await first.storage.blobTable("outboxBlobs").set("unsent:1", new Blob(["y"]));
  first.world.tables.users.setKey("clara", user("Clara"));
  await new Promise((resolve) => setTimeout(resolve, 20));
  for (const name of cacheLayout(userId).stores)
    expect([name, await keysIn(name)]).toEqual([name, []]);
  // The wipe closes the storage of the first tab only; the second can still read, and finds
  // nothing.
  expect(await second.storage.table("users").getAll()).toEqual({});
});
