import type { KeyValueStorage } from "../storage";
import { storageArrival } from "../tabs";
import { isSessionRecord, type SessionRecord } from "./session-record";

/** The session record in the storage that all tabs share. Failures of the storage are ignored. */
export class StoredSession {
  /**
   * The text known to lie in storage. After a failed write that is an older session, which must not
   * pass for news of another tab.
   */
  #known: string | null = null;
  #writtenAt = 0;

  constructor(
    private readonly storage: KeyValueStorage,
    readonly key: string,
  ) {}

  /**
   * What other tabs, or an earlier page, have left here: a record, or null for signed out.
   * Undefined when there is nothing new or nothing readable.
   */
  async readNews(): Promise<SessionRecord | null | undefined> {
    try {
      const text = await this.storage.get(this.key);
      if (text === this.#known) return undefined;
      const value: unknown = text === null ? null : JSON.parse(text);
      this.#known = text;
      if (isSessionRecord(value) && (value.refresh_token || value.expires_at > Date.now())) {
        return value;
      }
      if (text !== null) await this.write(null);
      return null;
    } catch {
      return undefined;
    }
  }

  async write(record: SessionRecord | null): Promise<void> {
    const text = record && JSON.stringify(record);
    try {
      if (text === null) await this.storage.remove(this.key);
      else await this.storage.set(this.key, text);
      this.#known = text;
      this.#writtenAt = Date.now();
    } catch {
      // The session held by this page stays right until it is closed.
    }
  }

  /** Completes when the other tabs can read what was written here. */
  arrival(): Promise<void> {
    return storageArrival(this.#writtenAt);
  }
}
