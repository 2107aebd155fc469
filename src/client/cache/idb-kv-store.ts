import type { KeyValueStore } from "./cursor-storage";
import { openBackend } from "./open-backend";

/** Keeps the sync cursors of a client whose cache can't be opened; not sealed. */
export const idbKvStore = (): KeyValueStore =>
  openBackend({ name: "ulmera", version: 1, stores: ["kv"] }).table("kv");
