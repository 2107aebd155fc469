import type { CacheKeyProvider } from "./key-providers";
import { openBackend } from "./open-backend";
import { cacheLayout } from "./persisted-world";
import { SealedStorage } from "./sealed-storage";
import type { CacheStorage } from "./storage";

/** What the user has done and the service doesn't know yet. Files first: their messages name them. */
const unsentFiles = "outboxBlobs";
const unsentTables = ["outbox", "readIntents", "draftIntents", "reactionIntents"];

type Databases = {
  sealed: SealedStorage;
  /** Empties the other one, which nobody reads now. */
  wipeOther(): Promise<void>;
  /** Takes over what waits unsent in the other one. */
  moveUnsent(to: CacheStorage): Promise<void>;
};

const nothing = async () => {};

/**
 * The database of a user, sealed with the key that can be had. While the system keeps its key back the
 * page has a database of its own, and leaves the one beside it as it is.
 */
export function openDatabases(
  userId: string,
  keys: CacheKeyProvider,
  isLocked: boolean,
): Databases {
  const layout = cacheLayout(userId);
  const { spare } = keys;
  const main = new SealedStorage(openBackend(layout), keys);
  if (!spare) return { sealed: main, wipeOther: nothing, moveUnsent: nothing };
  const openSpare = () =>
    new SealedStorage(openBackend({ ...layout, name: `${layout.name}-spare` }), spare);
  if (isLocked) return { sealed: openSpare(), wipeOther: () => main.wipe(), moveUnsent: nothing };
  return {
    sealed: main,
    wipeOther: async () => {
      if (spare.isMade) await openSpare().wipe();
    },
    async moveUnsent(to) {
      if (!spare.isMade) return;
      const from = openSpare();
      const files = await from.blobTable(unsentFiles).getAll();
      await to.blobTable(unsentFiles).write(new Map(Object.entries(files)));
      for (const name of unsentTables) {
        const rows = await from.table(name).getAll();
        await to.table(name).write(new Map(Object.entries(rows)));
      }
      await from.wipe();
    },
  };
}
