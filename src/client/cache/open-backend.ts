import { hasDatabases } from "@/lib/has-databases";
import type { DatabaseLayout } from "./idb-connection";
import { IdbStorage } from "./idb-storage";
import { type CacheStorage, MemoryStorage } from "./storage";

/**
 * By name: the databases of this page, however often people sign in and out. A page without any keeps
 * what it would store until it is closed.
 */
const backends = new Map<string, CacheStorage>();

export function openBackend(layout: DatabaseLayout): CacheStorage {
  const known = backends.get(layout.name);
  if (known) return known;
  const backend = hasDatabases() ? new IdbStorage(layout) : new MemoryStorage();
  backends.set(layout.name, backend);
  return backend;
}
