import type { OperationTelemetry } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import type { World } from "../world/world";
import { ChangeWriter } from "./change-writer";
import { persistedParts } from "./persisted-world";
import type { CacheStorage } from "./storage";

/** Windows of messages are large, and change with every message. */
const windowsPace = { gatherMs: 100, restMs: 1000 };

/** Single values are few, and a window is large enough by itself. */
export const isPackable = (table: string): boolean => table !== "kv" && table !== "windows";

const isQuotaError = (error: unknown) =>
  (error as { name?: unknown } | null)?.name === "QuotaExceededError";

/** Notes every change of the world, and writes them to the cache from `resume` to `pause`. */
export function persistOnChange(
  world: World,
  storage: CacheStorage,
  telemetry: OperationTelemetry,
) {
  const warn = (table: string, error: unknown) =>
    coreLog.warn(table === "kv" ? "cache: kv write failed" : "cache: write failed", table, error);

  /**
   * A full storage loses the windows, which can be loaded again. They go altogether: left there,
   * they would bring the same old messages back at every start.
   */
  let evictedWindows: Promise<void> | undefined;
  const evictWindows = (table: string): Promise<void> => {
    windows.end();
    if (table === "windows")
      telemetry.event("cache.persistence.disabled", { table, reason: "quota" });
    else telemetry.event("cache.quota.recovery", { table, evicted: "windows" });
    coreLog.warn("cache: quota, windows persist disabled");
    return storage.table("windows").clear();
  };

  async function attempt(table: string, write: () => Promise<void>): Promise<boolean> {
    try {
      await write();
      return true;
    } catch (error) {
      telemetry.start("cache.persist", { table }).end(error);
      if (!isQuotaError(error)) {
        warn(table, error);
        return false;
      }
    }
    try {
      evictedWindows ??= evictWindows(table);
      await evictedWindows;
      if (table !== "windows") await write();
      return true;
    } catch (error) {
      telemetry.start("cache.quota.retry", { table }).end(error);
      warn(table, error);
      return false;
    }
  }

  const writers = persistedParts(world).map(
    (part) =>
      new ChangeWriter({
        part,
        target: storage.table(part.name),
        ...(part.name === "windows" && windowsPace),
        isPackable: isPackable(part.name),
        attempt: (write) => attempt(part.name, write),
      }),
  );
  const windows = writers.find(({ name }) => name === "windows") as ChangeWriter;
  const forgetState = telemetry.state("cache.persistence", () => ({
    windowsDisabled: evictedWindows !== undefined,
    inflight: writers.filter(({ isBusy }) => isBusy).length,
  }));
  const each = (act: (writer: ChangeWriter) => void) => () => writers.forEach(act);

  return {
    /** Writes what has changed since this was made or paused, and goes on. */
    resume: each((writer) => writer.resume()),
    pause: each((writer) => writer.pause()),
    /** The storage was emptied: the next `resume` writes the whole world. */
    changeAll: each((writer) => writer.changeAll()),
    /** Puts the rows of these tables together, for the next start. */
    pack(tables: readonly string[]): void {
      for (const writer of writers) if (tables.includes(writer.name)) writer.pack();
    },
    /**
     * Resolves when all changes until now are stored; false when some can't be. Windows count too, or
     * a message deleted just before a reload would be there again.
     */
    async stored(): Promise<boolean> {
      const kept = evictedWindows ? writers.filter((writer) => writer !== windows) : writers;
      const answers = await Promise.all(kept.map((writer) => writer.stored()));
      return answers.every(Boolean);
    },
    end() {
      for (const writer of writers) writer.end();
      forgetState();
    },
  };
}
