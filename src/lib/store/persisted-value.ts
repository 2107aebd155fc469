import { clamp } from "../clamp";
import { parseJson } from "../parse-json";
import { deviceTexts } from "./kept-texts";
import { ValueStore } from "./value-store";

export type TextCodec<T> = {
  /** Gets null when nothing is stored; must accept any text. */
  parse: (text: string | null) => T;
  /** Null removes the key. */
  format: (value: T) => string | null;
};

/** Whatever isn't known counts as the first choice. */
export const onOff = (isOnAtFirst: boolean): TextCodec<boolean> => ({
  parse: (text) => (isOnAtFirst ? text !== "false" : text === "true"),
  format: String,
});

/** A list of names or signs. */
export const textList: TextCodec<readonly string[]> = {
  parse(text) {
    const list = parseJson(text);
    return Array.isArray(list) ? list.filter((entry) => typeof entry === "string") : [];
  },
  format: (list) => (list.length === 0 ? null : JSON.stringify(list)),
};

/** How large something is, within its limits. */
export const sizeWithin = (
  { min, max }: { readonly min: number; readonly max: number },
  usual: number,
): TextCodec<number> => ({
  parse(text) {
    const size = Number(text);
    return Number.isFinite(size) && size > 0 ? clamp(size, min, max) : usual;
  },
  format: String,
});

/**
 * A value kept in local storage that follows the writes of other tabs, unless told otherwise. Without
 * storage it lives in memory only.
 */
export class PersistedValue<T> extends ValueStore<T> {
  readonly #key: string;
  readonly #codec: TextCodec<T>;

  constructor(key: string, codec: TextCodec<T>, { followsTabs = true } = {}) {
    super(codec.parse(deviceTexts.read(key)));
    this.#key = key;
    this.#codec = codec;
    if (typeof window === "undefined" || !followsTabs) return;
    window.addEventListener("storage", (event) => {
      // A null key means that the whole storage was emptied.
      if (event.key === key || event.key === null) super.set(codec.parse(event.newValue));
    });
    window.addEventListener("pageshow", (event) => {
      // A page from the back-forward cache slept through the events of the others.
      if (event.persisted) this.readAgain();
    });
  }

  override set(value: T): void {
    deviceTexts.write(this.#key, this.#codec.format(value));
    super.set(value);
  }

  /** What is stored now counts, whoever wrote it. */
  readAgain(): void {
    super.set(this.#codec.parse(deviceTexts.read(this.#key)));
  }
}
