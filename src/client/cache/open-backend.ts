import type { DatabaseLayout } from "./idb-connection";
import { IdbStorage } from "./idb-storage";
import { type CacheStorage, MemoryStorage } from "./storage";

/** By database: what a page without an object database keeps until it is closed. */
const memories = new Map<string, CacheStorage>();

export function openBackend(layout: DatabaseLayout): CacheStorage {
  if (typeof indexedDB !== "undefined") return new IdbStorage(layout);
  const memory = memories.get(layout.name) ?? new MemoryStorage();
  memories.set(layout.name, memory);
  return memory;
}
