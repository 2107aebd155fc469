/*
 * Drives `persistOnChange` alone over a storage in memory, without sealing or a database, so that
 * pace, pauses, failures and packing can be seen one by one. Timers are fake, and time passes only
 * where a test advances it. `stored()` serves as the point to wait for: it tells whether all
 * changes until then were written.
 */
import { create } from "@bufbuild/protobuf";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { emptyWindow } from "../world/timeline-window";
import { World } from "../world/world";
import { hydrateWorld } from "./hydrate-world";
import { persistOnChange } from "./persist-on-change";
import { MemoryStorage } from "./storage";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test("a window is stored soon after a change, and then at most once a second", async () => {
  const [world, storage] = [new World(), new MemoryStorage()];
  const persistence = persistOnChange(world, storage, new OperationTelemetry());
  persistence.resume();
  const writtenAt: number[] = [];
  let stored: Uint8Array | null = null;
  for (let ms = 0; ms <= 2500; ms += 50) {
    world.tables.windows.setKey("harbour", emptyWindow());
    await vi.advanceTimersByTimeAsync(50);
    const current = await storage.table("windows").get("harbour");
    // Compared by identity: another array means another write, even when its bytes are equal.
    if (current !== stored) writtenAt.push(ms + 50);
    stored = current;
  }
  // The change at 0 ms is gathered for 100 ms and written at 100. Each further write waits out the
  // rest of 1000 ms, which gives 1100 and 2100; the loop ends at 2550, before a fourth.
  expect(writtenAt).toEqual([100, 1100, 2100]);
  persistence.end();
});

test("a tab that is no longer the master leaves the rest of its rows for later", async () => {
  const [world, storage] = [new World(), new MemoryStorage()];
  const persistence = persistOnChange(world, storage, new OperationTelemetry());
  for (let id = 0; id < 500; id++) world.tables.users.setKey(`${id}`, create(UserSchema));
  const count = async () => Object.keys(await storage.table("users").getAll()).length;
  persistence.resume();
  // Spins without advancing the clock until the first rows are there, so that `pause` falls into
  // the middle of the 500.
  while ((await count()) === 0);
  persistence.pause();
  await vi.advanceTimersByTimeAsync(1000);
  expect(await count()).toBeLessThan(500);
  expect(await persistence.stored()).toBe(false);
  persistence.resume();
  expect(await persistence.stored()).toBe(true);
  expect(await count()).toBe(500);
  persistence.end();
});

test("rows of a write that failed are stored with the next one, or after a while", async () => {
  coreLogger.setLevel(LogLevel.Off);
  const [world, storage] = [new World(), new MemoryStorage()];
  const users = storage.table("users");
  const write = vi.fn(users.write);
  // Has to be in place before `persistOnChange`, which fetches its tables once, when it is made.
  // The other tables go to the prototype's method, past the mock.
  vi.spyOn(storage, "table").mockImplementation((name) =>
    name === "users" ? { ...users, write } : MemoryStorage.prototype.table.call(storage, name),
  );
  const persistence = persistOnChange(world, storage, new OperationTelemetry());
  persistence.resume();
  const names = async () => Object.keys(await users.getAll());
  const change = async (name: string) => {
    // Not a quota error, so `attempt` answers false at once, without evicting windows or trying
    // again.
    write.mockRejectedValueOnce(new Error("the database is closing"));
    world.tables.users.setKey(name, create(UserSchema));
    expect(await persistence.stored()).toBe(false);
  };
  await change("anna");
  world.tables.users.setKey("boris", create(UserSchema));
  expect(await persistence.stored()).toBe(true);
  expect(await names()).toEqual(["anna", "boris"]);

  await change("clara");
  // No other change follows this time, so the failed row has to be stored through the passing of
  // time alone.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await persistence.stored()).toBe(true);
  expect(await names()).toEqual(["anna", "boris", "clara"]);
  persistence.end();
  coreLogger.setLevel(LogLevel.Warn);
});

test("many rows are packed for the next start, and what changes afterwards counts", async () => {
  const [world, storage] = [new World(), new MemoryStorage()];
  const telemetry = new OperationTelemetry();
  const { users } = world.tables;
  const persistence = persistOnChange(world, storage, telemetry);
  persistence.resume();
  for (let id = 0; id < 600; id++) users.setKey(`${id}`, create(UserSchema));
  await persistence.stored();
  const start = async () => {
    const next = new World();
    const { crowded } = await hydrateWorld(next, storage, telemetry);
    expect(next.tables.users.byId()).toEqual(users.byId());
    return crowded;
  };
  vi.useRealTimers();
  expect(await start()).toEqual(["users"]);
  persistence.pack(["users"]);
  // Comes right after `pack` is called, before any asynchronous step of it can finish. The pack
  // must not hide this newer row.
  users.setKey("7", create(UserSchema, { displayName: "changed meanwhile" }));
  await persistence.stored();
  expect(await start()).toEqual([]);

  users.delKey("1");
  users.setKey("2", create(UserSchema, { displayName: "Anna" }));
  users.setKey("new", create(UserSchema));
  await persistence.stored();
  // At most five records: the pack, the changed rows 7, 2 and `new`, and the mark that row 1 is
  // gone.
  expect(Object.keys(await storage.table("users").getAll()).length).toBeLessThan(6);
  await start();
  // The pack has to go along with the rows beside it, or `withPacked` would bring its rows back at
  // the next start.
  users.clear();
  await persistence.stored();
  await start();
  persistence.end();
});
