import type { OperationTelemetry } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import type { World } from "../world/world";
import { withPacked } from "./pack";
import { type PersistedPart, partsOfChatList, persistedParts } from "./persisted-world";
import type { CacheStorage } from "./storage";
import { WorkSlice } from "./work-slice";

type Records = Record<string, Uint8Array>;

/** So many records that lie by themselves slow a start down. */
const MANY_RECORDS = 500;

type Hydration = {
  /** How many rows there were. */
  hydrated: number;
  /** The tables that want to be packed. */
  crowded: readonly string[];
};

/**
 * Brings the stored rows back into the world. Nothing else may write to the world meanwhile: stored
 * rows take the place of those that are there.
 */
export async function hydrateWorld(
  world: World,
  storage: CacheStorage,
  telemetry: OperationTelemetry,
): Promise<Hydration> {
  const slice = new WorkSlice();
  const parts = persistedParts(world);
  const read = (index: number) => readRecords(parts[index]?.name, storage);
  let hydrated = 0;
  const crowded: string[] = [];
  let merges: (() => void)[] = [];
  let reading = read(0);
  for (const [index, part] of parts.entries()) {
    const records = await reading;
    if (Object.keys(records).length > MANY_RECORDS) crowded.push(part.name);
    // The next part is read while this one is decoded.
    reading = read(index + 1);
    const rows = await decodePart(part, records, { storage, telemetry, slice });
    if (rows.size > 0) merges.push(() => part.merge(rows));
    if (!partsOfChatList.has(parts[index + 1]?.name ?? "")) {
      for (const merge of merges) merge();
      merges = [];
      // The list of chats comes first; it doesn't wait for what only an open chat shows.
      world.isRestored.set(true);
    }
    telemetry.event("cache.table.hydrated", { table: part.name, entries: rows.size });
    hydrated += rows.size;
    await slice.next();
  }
  return { hydrated, crowded };
}

async function readRecords(name: string | undefined, storage: CacheStorage): Promise<Records> {
  try {
    return name === undefined ? {} : await storage.table(name).getAll();
  } catch (error) {
    coreLog.warn("cache: hydrate getAll failed", { table: name }, error);
    return {};
  }
}

async function decodePart(
  part: PersistedPart,
  records: Records,
  context: { storage: CacheStorage; telemetry: OperationTelemetry; slice: WorkSlice },
): Promise<Map<string, unknown>> {
  const { storage, telemetry, slice } = context;
  const rows = new Map<string, unknown>();
  for (const [key, bytes] of withPacked(records)) {
    try {
      const row = part.decode(key, bytes);
      if (row !== undefined) rows.set(key, row);
    } catch (error) {
      const isValue = part.name === "kv";
      telemetry
        .start("cache.decode", { table: part.name, ...(isValue && { field: key }) })
        .end(error);
      const warning = isValue ? "cache: corrupt kv dropped" : "cache: corrupt record dropped";
      coreLog.warn(warning, { table: part.name, key }, error);
      // If that fails, it is dropped again at the next start.
      void storage
        .table(part.name)
        .del(key)
        .catch(() => {});
    }
    if (slice.isOver) await slice.next();
  }
  return rows;
}
