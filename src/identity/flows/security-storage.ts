import { IamMemoryStorage, type KeyValueStorage, webStorage } from "../storage";

/**
 * Storage of this tab alone: what is written survives a reload where session storage works. Once
 * that has failed, memory takes over for good; it holds everything written so far.
 */
export function createSecurityStorage() {
  const memory = new IamMemoryStorage();
  let tab: KeyValueStorage | null = null;
  const inTab = (use: (storage: KeyValueStorage) => unknown) => {
    try {
      return tab && use(tab);
    } catch {
      tab = null;
      return null;
    }
  };
  try {
    tab = webStorage(sessionStorage);
  } catch {
    // Switched off, or no page at all.
  }
  return {
    get(key: string): string | null {
      const text = inTab((storage) => storage.get(key)) as string | null;
      return tab ? text : memory.get(key);
    },
    set(key: string, text: string): void {
      memory.set(key, text);
      inTab((storage) => storage.set(key, text));
    },
    remove(key: string): void {
      memory.remove(key);
      inTab((storage) => storage.remove(key));
    },
  };
}
