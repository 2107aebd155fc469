/*
 * Runs IdbStorage against an in-memory IndexedDB: records cut into pieces, a database replaced
 * under an open connection, and one that gives no answer. Each test gets a new factory, so no
 * database passes from one to the next.
 */
import { hash } from "node:crypto";
import { IDBFactory, IDBKeyRange } from "fake-indexeddb";
import { beforeEach, expect, test, vi } from "vitest";
import { IdbStorage } from "./idb-storage";

beforeEach(() => {
  vi.stubGlobal("indexedDB", new IDBFactory());
  vi.stubGlobal("IDBKeyRange", IDBKeyRange);
});

const layout = { name: "notes", version: 1, stores: ["notes"] };
const bytes = (length: number) => Uint8Array.from({ length }, (_, index) => index % 251);
const hashes = (rows: Record<string, Uint8Array | null>) =>
  Object.entries(rows).map(([key, row]) => [key, row && hash("sha1", row)]);

test("a record reads as it was written, whatever its size and its neighbours", async () => {
  const table = new IdbStorage(layout).table("notes");
  // These take 4, 1, 2 and 14 pieces, 21 entries in all, so getAll needs more than one answer of
  // 16. The keys share beginnings, to show that no range reaches into a neighbour.
  const rows = { a: bytes(100_000), ab: bytes(0), b: bytes(60_000), "b:1": bytes(400_000) };
  await table.write(new Map(Object.entries(rows)));
  expect(hashes(await table.getAll())).toEqual(hashes(rows));
  expect(hashes({ a: await table.get("a") })).toEqual(hashes({ a: rows.a }));
  expect(await table.get("c")).toBeNull();
  // The record shrinks from four pieces to one; a piece left behind would be joined to the new
  // bytes.
  await table.set("a", bytes(10));
  await table.del("b");
  const { b: _, ...others } = rows;
  expect(hashes(await table.getAll())).toEqual(hashes({ ...others, a: bytes(10) }));
});

test("a database that lacks a store is made anew, while another page has it open", async () => {
  const before = new IdbStorage(layout).table("notes");
  await before.set("a", bytes(1));
  const after = new IdbStorage({ ...layout, stores: ["notes", "drafts"] });
  await after.table("drafts").set("b", bytes(2));
  expect(await after.table("notes").getAll()).toEqual({});
  // The first connection was closed when the database was deleted, so this write has to open it
  // again.
  await before.set("c", bytes(3));
  expect(await after.table("notes").get("c")).toEqual(bytes(3));
});

test("a database that never answers is given up after a while, and those behind it at once", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // No handler is ever called on this request, so only the count of five seconds ends the wait.
  const opening = {} as IDBOpenDBRequest;
  const open = vi.spyOn(indexedDB, "open").mockReturnValue(opening);
  const read = (name: string) =>
    new IdbStorage({ ...layout, name })
      .table("notes")
      .get("a")
      .catch((error) => error.message);
  const first = read("notes");
  await vi.advanceTimersByTimeAsync(5000);
  const silence = "the database doesn't answer";
  expect([await first, await read("others")]).toEqual([silence, silence]);

  // A late answer ends the silence that the whole module remembers; without it the last read would
  // be given up at once.
  opening.onsuccess?.call(opening, new Event("success"));
  open.mockRestore();
  vi.useRealTimers();
  expect(await read("notes")).toBeNull();
});
