/** Text that the browser keeps under keys. Without storage there is none, and nothing fails. */
const keptIn = (storage: () => Storage) => ({
  read(key: string): string | null {
    try {
      return storage().getItem(key);
    } catch {
      return null;
    }
  },
  /** Null removes it. */
  write(key: string, text: string | null): void {
    try {
      if (text === null) storage().removeItem(key);
      else storage().setItem(key, text);
    } catch {
      // Storage is full or switched off: whoever wrote it goes by what they hold themselves.
    }
  },
});

/** For all tabs, until it is removed. */
export const deviceTexts = keptIn(() => localStorage);
/** For this tab alone, over its reloads. */
export const tabTexts = keptIn(() => sessionStorage);
