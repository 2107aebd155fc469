import { TableStore } from "@/lib/store/table-store";
import {
  type ChangedStreams,
  type CursorMap,
  type CursorStore,
  changesOf,
} from "../sync/cursor-stores";

/**
 * Where the streams go on for the world as this tab has it. What the master stores on the disk may be
 * further: a tab that went on from there would never hear of what lies between.
 *
 * unsure → sure: this tab is the master and has saved its places, or has copied all of the master's
 * sure → unsure: there is another master, and the copy begins anew
 */
export class StreamPlaces implements CursorStore {
  /** By stream. The tabs copy it with the world. */
  readonly table = new TableStore<Uint8Array>();
  #store: CursorStore;
  /** The last ones that surely fit the world; null if it was never read from anywhere. */
  #lastSure: CursorMap | null = null;
  #isSure = false;

  constructor(store: CursorStore) {
    this.#store = store;
  }

  keepIn(store: CursorStore): void {
    this.#store = store;
  }

  /** The world was just read from the disk, where it was stored with these. */
  begin(places: CursorMap): void {
    this.#lastSure = places;
  }

  /** The world and the table are whole copies of the master's. */
  copied(): void {
    this.#isSure = true;
  }

  beginCopy(): void {
    if (this.#isSure) this.#lastSure = new Map(this.table.entries());
    this.#isSure = false;
  }

  async load(): Promise<CursorMap> {
    this.beginCopy();
    const places = this.#lastSure ?? (await this.#store.load());
    this.#set(places, null);
    return places;
  }

  save(places: CursorMap, changed: ChangedStreams = null): Promise<void> {
    this.#set(places, changed);
    return this.#store.save(places, changed);
  }

  async clear(): Promise<void> {
    this.table.clear();
    this.#lastSure = null;
    this.#isSure = false;
    await this.#store.clear();
  }

  #set(places: CursorMap, changed: ChangedStreams): void {
    for (const [stream, place] of changesOf(places, changed, this.table.keys())) {
      if (place) this.table.setKey(stream, place);
      else this.table.delKey(stream);
    }
    this.#isSure = true;
  }
}
