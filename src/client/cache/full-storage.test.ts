/*
 * Checks what the cache keeps when the storage runs out of room. A storage that refuses writes
 * until its windows are cleared stands under persistOnChange, while the world changes in two
 * rounds with fake time between them. The tables are then read to see which rows came through.
 */
import { create } from "@bufbuild/protobuf";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { expect, test, vi } from "vitest";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLogger, LogLevel } from "@/wire/core-logger";
import { emptyWindow } from "../world/timeline-window";
import { World } from "../world/world";
import { persistOnChange } from "./persist-on-change";
import { MemoryStorage } from "./storage";

/** Has no room until the windows are gone. */
class SmallStorage extends MemoryStorage {
  /**
   * Shared by the tables of one storage, so clearing the windows makes room for writes to the
   * others.
   */
  isFull = true;

  override table(name: string) {
    const table = super.table(name);
    return {
      ...table,
      write: async (...args: Parameters<typeof table.write>) => {
        // Browsers use this error name when a page's storage quota is spent.
        if (this.isFull) throw new DOMException("full", "QuotaExceededError");
        await table.write(...args);
      },
      clear: async () => {
        if (name === "windows") this.isFull = false;
        await table.clear();
      },
    };
  }
}

// The case names the table whose change first meets the full storage.
test.each(["users", "windows"] as const)(
  "when %s don't fit, the windows go and the rest is kept",
  async (cause) => {
    coreLogger.setLevel(LogLevel.Off);
    vi.useFakeTimers();
    const [world, storage] = [new World(), new SmallStorage()];
    await storage.table("windows").clear();
    await storage.table("windows").set("old", new Uint8Array(1));
    // Clearing the windows above made room, so the storage is filled again once the old row lies
    // in it.
    storage.isFull = true;
    const persistence = persistOnChange(world, storage, new OperationTelemetry());
    persistence.resume();
    if (cause === "users") {
      world.tables.users.setKey("anna", create(UserSchema));
      world.tables.participantsCount.setKey("hikes", 2);
    } else world.tables.windows.setKey("harbour", emptyWindow());
    await vi.advanceTimersByTimeAsync(1000);
    world.tables.users.setKey("boris", create(UserSchema));
    // There is room again by now, yet this window is expected to stay out of the storage too.
    world.tables.windows.setKey("garden", emptyWindow());
    await vi.advanceTimersByTimeAsync(1000);
    expect(await storage.table("windows").getAll()).toEqual({});
    // In the windows case anna and hikes were never put into the world, so boris is the only row
    // to find.
    const users = cause === "users" ? ["anna", "boris"] : ["boris"];
    expect(Object.keys(await storage.table("users").getAll())).toEqual(users);
    const counts = cause === "users" ? ["hikes"] : [];
    expect(Object.keys(await storage.table("participantsCount").getAll())).toEqual(counts);
    expect(await persistence.stored()).toBe(true);
    persistence.end();
    vi.useRealTimers();
  },
);
