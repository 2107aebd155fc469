import type { OperationTelemetry } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import { createClock } from "../sync/clock";
import type { World } from "../world/world";
import { type PersistedPart, persistedParts } from "./persisted-world";
import type { CacheStorage } from "./storage";

/** How long rows are decoded before the page gets its turn. */
const SLICE_MS = 8;

const clock = createClock();
const nextTurn = () => new Promise<void>((resolve) => clock.defer(resolve, 0));

/**
 * Brings the stored rows back into the world, and answers how many there were. Nothing else may write
 * to the world meanwhile: stored rows take the place of those that are there.
 */
export async function hydrateWorld(
  world: World,
  storage: CacheStorage,
  telemetry: OperationTelemetry,
): Promise<number> {
  let count = 0;
  for (const part of persistedParts(world)) {
    const rows = await decodePart(part, storage, telemetry);
    if (rows.size > 0) part.merge(rows);
    telemetry.event("cache.table.hydrated", { table: part.name, entries: rows.size });
    count += rows.size;
    await nextTurn();
  }
  return count;
}

async function decodePart(
  part: PersistedPart,
  storage: CacheStorage,
  telemetry: OperationTelemetry,
): Promise<Map<string, unknown>> {
  const table = storage.table(part.name);
  const rows = new Map<string, unknown>();
  let records: [string, Uint8Array][] = [];
  try {
    records = Object.entries(await table.getAll());
  } catch (error) {
    coreLog.warn("cache: hydrate getAll failed", { table: part.name }, error);
  }
  let sliceStart = clock.now();
  for (const [key, bytes] of records) {
    try {
      const row = part.decode(key, bytes);
      if (row !== undefined) rows.set(key, row);
    } catch (error) {
      telemetry.start("cache.decode", { table: part.name }).end(error);
      coreLog.warn("cache: corrupt record dropped", { table: part.name, key }, error);
      void table.del(key).catch(() => {}); // it is dropped again at the next start
    }
    if (clock.now() - sliceStart < SLICE_MS) continue;
    await nextTurn();
    sliceStart = clock.now();
  }
  return rows;
}
