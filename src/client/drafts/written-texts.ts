import { type FormattedText, FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { ValueStore } from "@/lib/store/value-store";
import { coreLog } from "@/wire/core-logger";
import { protoCodec } from "../cache/codecs";
import type { CacheKeyProvider } from "../cache/key-providers";
import { openBackend } from "../cache/open-backend";
import { SealedStorage } from "../cache/sealed-storage";

type Options = { userId: string; keys: CacheKeyProvider };

/** What tabs tell each other: the text of a place, or that it is gone. */
type Change = { place: string; text: Uint8Array | null };

const codec = protoCodec(FormattedTextSchema);
const tableName = "texts";

/**
 * What people are writing, from the first key press until it is sent or a draft that is safe. Every
 * tab writes to this store at once, whatever its role, so that a tab may be closed at any moment. It
 * is apart from the cache, which is emptied when its form changes.
 */
export class WrittenTexts {
  /** Whether it is known what earlier pages left. */
  readonly isReady = new ValueStore(false);
  readonly #texts = new Map<string, FormattedText>();
  readonly #storage: SealedStorage | null;
  #otherTabs: BroadcastChannel | null = null;
  readonly #unsaved = new Set<string>();
  #isSaving = false;

  /** Without options it lives in memory. */
  constructor(options?: Options) {
    if (!options) {
      this.#storage = null;
      return;
    }
    const name = `ulmera-texts-${options.userId}`;
    const backend = openBackend({ name, version: 1, stores: [tableName] });
    this.#storage = new SealedStorage(backend, options.keys);
    if (typeof BroadcastChannel === "undefined") return;
    this.#otherTabs = new BroadcastChannel(name);
    this.#otherTabs.onmessage = ({ data }: MessageEvent<Change>) => {
      if (data.text) this.#texts.set(data.place, codec.decode(data.text));
      else this.#texts.delete(data.place);
    };
  }

  async open(): Promise<void> {
    try {
      const stored = (await this.#storage?.table(tableName).getAll()) ?? {};
      for (const [place, bytes] of Object.entries(stored)) {
        if (!this.#texts.has(place)) this.#texts.set(place, codec.decode(bytes));
      }
    } catch (error) {
      coreLog.warn("texts: can't be read", error);
    }
    this.isReady.set(true);
  }

  all(): [place: string, text: FormattedText][] {
    return [...this.#texts];
  }

  get(place: string): FormattedText | undefined {
    return this.#texts.get(place);
  }

  /**
   * An empty text counts too: it says that there is no draft any more. The disk keeps what it has until
   * `when`.
   */
  set(place: string, text: FormattedText, when?: Promise<unknown>): void {
    this.#texts.set(place, text);
    if (when) void when.then(() => this.#changed(place));
    else this.#changed(place);
  }

  /** Leaves a text alone that has taken the place of the given one. */
  forget(place: string, text = this.#texts.get(place)): void {
    if (text === undefined || this.#texts.get(place) !== text) return;
    this.#texts.delete(place);
    this.#changed(place);
  }

  /** Other tabs hear nothing any more; the disk still gets what was written last. */
  close(): void {
    this.#otherTabs?.close();
    this.#otherTabs = null;
  }

  /** Leaves nothing on the disk, and keeps nothing any more. */
  async wipe(): Promise<void> {
    this.close();
    this.#texts.clear();
    this.#storage?.close();
    await this.#storage?.wipe().catch((error) => coreLog.warn("texts: not wiped", error));
  }

  #changed(place: string): void {
    this.#unsaved.add(place);
    if (!this.#isSaving) void this.#save();
  }

  /** One write at a time: whoever types on meanwhile is written with the next one. */
  async #save(): Promise<void> {
    this.#isSaving = true;
    while (this.#unsaved.size > 0) {
      const rows = Array.from(this.#unsaved, (place) => {
        const text = this.#texts.get(place);
        return [place, text ? codec.encode(text) : null] as const;
      });
      this.#unsaved.clear();
      for (const [place, text] of rows) this.#otherTabs?.postMessage({ place, text });
      try {
        await this.#storage?.table(tableName).write(new Map(rows));
      } catch (error) {
        coreLog.warn("texts: not written", error);
      }
    }
    this.#isSaving = false;
  }
}
