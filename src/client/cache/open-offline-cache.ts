import type { OperationTelemetry } from "@/telemetry/operations";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import { coreLog } from "@/wire/core-logger";
import type { CursorMap } from "../sync/cursor-stores";
import type { World } from "../world/world";
import { CursorStorage } from "./cursor-storage";
import { GatheredStorage } from "./gathered-storage";
import { hydrateWorld } from "./hydrate-world";
import { instrumentStorage } from "./instrument-storage";
import type { CacheKeyProvider } from "./key-providers";
import { isPackable, persistOnChange } from "./persist-on-change";
import { UnsealError } from "./sealed-storage";
import { openDatabases } from "./spare-database";
import type { CacheStorage } from "./storage";

/** Grows when the records change their form; not the version of the database. */
const SCHEMA_VERSION = "2";

/** By then a start is over. */
const PACK_AFTER_MS = 10_000;

export type OfflineCacheOptions = {
  world: World;
  userId: string;
  keys: CacheKeyProvider;
  telemetry: OperationTelemetry;
  /** The operation that opens the cache. */
  parent?: TraceCarrier;
  /** Gets the storage before the world is read, which may take a moment. */
  onStorage?(storage: CacheStorage): void;
};

export type CacheHandle = {
  /** Also keeps what isn't delivered yet: `outbox`, `outboxBlobs` and the three tables of intents. */
  readonly storage: CacheStorage;
  readonly cursorStorage: CursorStorage;
  /** How many records were brought back. */
  readonly hydrated: number;
  /** Where the streams go on for the world that was brought back; others may store later ones. */
  readonly cursors: CursorMap;
  /**
   * Writes the world to the cache from now on, with everything that changed since it was opened or
   * detached. Only the one master tab may do that.
   */
  attach(): Promise<void>;
  detach(): void;
  /** Leaves nothing of the user behind, and keeps nothing any more. */
  wipe(): Promise<void>;
};

/**
 * Fills the world with what the user saw last. Any tab may do that at any time: nothing is written
 * before `attach`. A cache that can't be read fills nothing, and the client goes on without it.
 */
export async function openOfflineCache(options: OfflineCacheOptions): Promise<CacheHandle> {
  const { world, userId, keys, telemetry, parent } = options;
  const isLocked = keys.spare ? await keys.spare.isNeeded() : false;
  const { sealed, wipeOther, moveUnsent } = openDatabases(userId, keys, isLocked);
  const storage = instrumentStorage(new GatheredStorage(sealed), telemetry, parent);
  options.onStorage?.(storage);
  const cursorStorage = new CursorStorage({
    store: storage.table("cursors"),
    namespace: userId,
    telemetry,
    rowsStored: () => persistence.stored(),
  });
  // Read first: rows may be newer than the cursors, but never older.
  const stored = await readIfReadable(storage, async () => ({
    cursors: await cursorStorage.load(),
    ...(await hydrateWorld(world, storage, telemetry)),
  }));
  const persistence = persistOnChange(world, storage, telemetry);
  let isAttached = false;
  let packing: ReturnType<typeof setTimeout> | undefined;
  const { crowded, ...content } = stored;

  return {
    ...content,
    storage,
    cursorStorage,
    async attach() {
      isAttached = true;
      if (await resetOtherSchema(storage, telemetry)) persistence.changeAll();
      if (!isAttached) return;
      // What can't be read now is there at the next start.
      await moveUnsent(storage).catch((error) => coreLog.warn("cache: unsent not moved", error));
      if (!isAttached) return;
      persistence.resume();
      packing = setTimeout(() => persistence.pack(crowded.filter(isPackable)), PACK_AFTER_MS);
    },
    detach() {
      isAttached = false;
      clearTimeout(packing);
      persistence.pause();
    },
    async wipe() {
      isAttached = false;
      clearTimeout(packing);
      persistence.end();
      sealed.close();
      await Promise.all([storage.wipe(), wipeOther()]);
    },
  };
}

type StoredWorld = Pick<CacheHandle, "cursors" | "hydrated"> & { crowded: readonly string[] };

async function readIfReadable(
  storage: CacheStorage,
  read: () => Promise<StoredWorld>,
): Promise<StoredWorld> {
  try {
    if ((await readVersion(storage)) === SCHEMA_VERSION) return await read();
  } catch (error) {
    coreLog.warn("cache: can't be read", error);
  }
  return { cursors: new Map(), hydrated: 0, crowded: [] };
}

/** Null without a version, or when it was sealed with another key, as everything else is then. */
async function readVersion(storage: CacheStorage): Promise<string | null> {
  try {
    const bytes = await storage.table("kv").get("schemaVersion");
    return bytes && new TextDecoder().decode(bytes);
  } catch (error) {
    // A storage or a key that can't be reached now says nothing about what is stored.
    if (!(error instanceof UnsealError)) throw error;
    coreLog.warn("cache: version unreadable, wiping", error);
    return null;
  }
}

/** Starts anew when the records are of another form; answers whether it did. */
async function resetOtherSchema(
  storage: CacheStorage,
  telemetry: OperationTelemetry,
): Promise<boolean> {
  const previous = await readVersion(storage);
  if (previous === SCHEMA_VERSION) return false;
  telemetry.event("cache.schema.reset", {
    previous: previous ?? "absent",
    current: Number(SCHEMA_VERSION),
  });
  if (previous !== null) coreLog.info("cache: schema changed, wiping", previous);
  await storage.wipe();
  await storage.table("kv").set("schemaVersion", new TextEncoder().encode(SCHEMA_VERSION));
  return true;
}
