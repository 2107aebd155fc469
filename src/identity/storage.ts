/** Text under keys. Each operation may complete later. */
export type KeyValueStorage = {
  get(key: string): string | null | Promise<string | null>;
  set(key: string, text: string): void | Promise<void>;
  remove(key: string): void | Promise<void>;
};

/** Lasts as long as the page. */
export class IamMemoryStorage implements KeyValueStorage {
  readonly #texts = new Map<string, string>();

  get(key: string): string | null {
    return this.#texts.get(key) ?? null;
  }

  set(key: string, text: string): void {
    this.#texts.set(key, text);
  }

  remove(key: string): void {
    this.#texts.delete(key);
  }
}

export const webStorage = (storage: Storage): KeyValueStorage => ({
  get: (key) => storage.getItem(key),
  set: (key, text) => storage.setItem(key, text),
  remove: (key) => storage.removeItem(key),
});

/** The page's local storage when it can be written, else memory. */
export function probeLocalStorage(): KeyValueStorage {
  try {
    localStorage.setItem("__iam_probe__", "1");
    localStorage.removeItem("__iam_probe__");
    return webStorage(localStorage);
  } catch {
    return new IamMemoryStorage();
  }
}

/** The same storage for what may get lost: failed reads find nothing, failed writes do nothing. */
export function forgiving(storage: KeyValueStorage) {
  const attempt = async <T>(work: () => T | Promise<T>): Promise<T | null> => {
    try {
      return await work();
    } catch {
      return null;
    }
  };
  return {
    get: (key: string) => attempt(() => storage.get(key)),
    set: (key: string, text: string) => attempt(() => storage.set(key, text)),
    remove: (key: string) => attempt(() => storage.remove(key)),
  };
}
