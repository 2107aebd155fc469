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
 */
export class StreamPlaces implements CursorStore {
  /** By stream. The tabs copy it with the world. */
  readonly table = new TableStore<Uint8Array>();
  #store: CursorStore;
  /** The world was read from somewhere, and these places with it. */
  #isKnown = false;

  constructor(store: CursorStore) {
    this.#store = store;
  }

  keepIn(store: CursorStore): void {
    this.#store = store;
  }

  /** The world was just read from the disk, where it was stored with these. */
  begin(places: CursorMap): void {
    this.#set(places, null);
  }

  /** The world and the table are whole copies of the master's. */
  copied(): void {
    this.#isKnown = true;
  }

  async load(): Promise<CursorMap> {
    if (!this.#isKnown) this.#set(await this.#store.load(), null);
    return this.table.byId();
  }

  save(places: CursorMap, changed: ChangedStreams = null): Promise<void> {
    this.#set(places, changed);
    return this.#store.save(places, changed);
  }

  async clear(): Promise<void> {
    this.table.clear();
    this.#isKnown = false;
    await this.#store.clear();
  }

  #set(places: CursorMap, changed: ChangedStreams): void {
    for (const [stream, place] of changesOf(places, changed, this.table.keys())) {
      if (place) this.table.setKey(stream, place);
      else this.table.delKey(stream);
    }
    this.#isKnown = true;
  }
}
