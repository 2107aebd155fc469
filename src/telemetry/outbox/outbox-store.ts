/** One error report that waits for the collector. */
export type ErrorOutboxEntry = {
  readonly id: string;
  readonly payload: string;
  readonly bytes: number;
  readonly created: number;
  readonly expires: number;
  /** Not before then, unless somebody insists. */
  readonly next: number;
  /** How often it couldn't be sent. */
  readonly attempts: number;
  /** Who is sending it, and until when nobody else may. */
  readonly owner?: string;
  readonly lease?: number;
};

export type OutboxLimits = { readonly maxBytes: number; readonly maxEntries: number };

const storeName = "records";
const openTimeoutMs = 3000;
const transactionTimeoutMs = 5000;
const leaseMs = 30_000;
const maxClaimed = 32;

/** 1 to 2 s after the first failure, up to a minute later on. */
export function errorOutboxRetryDelay(attempts: number, random = Math.random): number {
  const base = Math.min(60_000, 1000 * 2 ** Math.min(attempts, 6));
  return Math.floor(base / 2 + (random() * base) / 2);
}

const isBroken = ({ bytes }: ErrorOutboxEntry) => !Number.isSafeInteger(bytes) || bytes < 0;

/**
 * The database of one outbox. Several tabs may use it at once: what one of them sends, the others
 * leave alone. What is said to be stored is on the disk.
 */
export class ErrorOutboxStore {
  readonly #name: string;
  readonly #limits: OutboxLimits;
  #opening: Promise<IDBDatabase> | null = null;
  #isClosed = false;
  #isLeaving = false;
  readonly #running = new Set<IDBTransaction>();
  /** What the disk doesn't hold yet as another page should find it. Null: it should find nothing. */
  readonly #unsettled = new Map<string, ErrorOutboxEntry | null>();

  constructor(name: string, limits: OutboxLimits) {
    this.#name = name;
    this.#limits = limits;
  }

  /** Tried once: a store that didn't open stays useless. */
  async open(): Promise<IDBDatabase> {
    if (this.#isClosed) throw new Error("outbox_closed");
    this.#opening ??= this.#open();
    const database = await this.#opening;
    if (this.#isClosed) throw new Error("outbox_closed");
    return database;
  }

  #open(): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
      let isOver = false;
      const fail = (code: string) => {
        isOver = true;
        clearTimeout(timer);
        reject(new Error(code));
      };
      const timer = setTimeout(() => fail("outbox_open_timeout"), openTimeoutMs);
      const request = indexedDB.open(this.#name, 1);
      request.onupgradeneeded = () => {
        const records = request.result.createObjectStore(storeName, { keyPath: "id" });
        records.createIndex("created", "created");
      };
      request.onerror = () => fail("outbox_unavailable");
      request.onblocked = () => fail("outbox_unavailable");
      request.onsuccess = () => {
        const database = request.result;
        // Whoever comes late must not stand in the way of a deletion.
        if (isOver || this.#isClosed) {
          database.close();
          fail("outbox_closed");
          return;
        }
        clearTimeout(timer);
        database.onversionchange = () => this.close();
        resolve(database);
      };
    });
  }

  /** Answers what the body has given to `answer`, once all of it is on the disk. */
  async transaction<T>(
    body: (records: IDBObjectStore, answer: (value: T) => void) => void,
  ): Promise<T> {
    const database = await this.open();
    return new Promise<T>((resolve, reject) => {
      const transaction = database.transaction(storeName, "readwrite", { durability: "strict" });
      this.#running.add(transaction);
      let result: T;
      let failure: unknown = new Error("outbox_transaction_failed");
      const abort = (reason: unknown) => {
        failure = reason;
        try {
          transaction.abort();
        } catch {
          // It has ended by itself.
        }
      };
      const timer = setTimeout(() => {
        abort(new Error("outbox_transaction_timeout"));
        reject(failure);
      }, transactionTimeoutMs);
      const end = () => {
        clearTimeout(timer);
        this.#running.delete(transaction);
      };
      transaction.oncomplete = () => {
        end();
        resolve(result);
      };
      transaction.onabort = () => {
        end();
        reject(failure);
      };
      try {
        body(transaction.objectStore(storeName), (value) => {
          result = value;
        });
      } catch (error) {
        abort(error);
      }
    });
  }

  /**
   * The page may end with this very moment, and no answer of the database reaches it any more. The disk
   * gets what it was told to keep, and what was being sent is free for the next page to send. One that
   * the browser brings back loads anew.
   */
  async leave(): Promise<void> {
    this.#isLeaving = true;
    // One that still waits for answers never ends, and nothing behind it would be kept.
    for (const transaction of this.#running) {
      try {
        transaction.abort();
      } catch {
        // It has all it needs.
      }
    }
    if (this.#unsettled.size > 0) await this.#write(this.#unsettled);
  }

  /**
   * Stores a row, for which the oldest ones make room. They do so afterwards: what is written without a
   * look at the others is kept though the page ends right then.
   */
  async put(entry: ErrorOutboxEntry): Promise<{ stored: boolean; evicted: number }> {
    const stored = entry.bytes <= this.#limits.maxBytes;
    if (stored) {
      this.#unsettled.set(entry.id, entry);
      try {
        await this.#write([[entry.id, entry]]);
      } finally {
        this.#unsettled.delete(entry.id);
      }
    }
    return { stored, evicted: await this.#makeRoom(entry, stored) };
  }

  #write(rows: Iterable<readonly [id: string, row: ErrorOutboxEntry | null]>): Promise<void> {
    return this.transaction((records) => {
      for (const [id, row] of rows) {
        if (row) records.put(row);
        else records.delete(id);
      }
      records.transaction.commit();
    });
  }

  #makeRoom(entry: ErrorOutboxEntry, isStored: boolean): Promise<number> {
    const { maxBytes, maxEntries } = this.#limits;
    return this.transaction((records, answer) => {
      const now = Date.now();
      const others: ErrorOutboxEntry[] = [];
      let evicted = 0;
      const evict = ({ id }: ErrorOutboxEntry) => {
        records.delete(id);
        evicted++;
      };
      const evictOldest = () => {
        let total = others.reduce((sum, { bytes }) => sum + bytes, entry.bytes);
        while (others.length > 0 && (total > maxBytes || others.length + 1 > maxEntries)) {
          const oldest = others.shift() as ErrorOutboxEntry;
          total -= oldest.bytes;
          evict(oldest);
        }
      };
      walk(
        records,
        (row) => {
          if (row.id === entry.id) return;
          if (row.expires <= now || isBroken(row)) evict(row);
          else others.push(row);
        },
        () => {
          if (isStored) evictOldest();
          answer(evicted);
        },
      );
    });
  }

  /**
   * Takes rows that are due, for half a minute, and tells how many others there are. With `isForced` also
   * those that should still wait.
   */
  async claim(
    owner: string,
    isForced: boolean,
  ): Promise<{ entries: ErrorOutboxEntry[]; expired: number; waiting: number }> {
    // Nobody would be there to send them, and the next page would wait for it.
    if (this.#isLeaving) return { entries: [], expired: 0, waiting: 0 };
    const entries: ErrorOutboxEntry[] = [];
    let expired = 0;
    let waiting = 0;
    try {
      await this.transaction((records) => {
        const now = Date.now();
        walk(
          records,
          (row) => {
            if (row.expires <= now) {
              records.delete(row.id);
              expired++;
              return;
            }
            const isFree = row.lease === undefined || row.lease <= now;
            if (entries.length >= maxClaimed || !isFree || (!isForced && row.next > now)) {
              waiting++;
              return;
            }
            this.#unsettled.set(row.id, row);
            const claimed = { ...row, owner, lease: now + leaseMs };
            records.put(claimed);
            entries.push(claimed);
          },
          () => {},
        );
      });
      return { entries, expired, waiting };
    } catch (error) {
      this.#settle(entries);
      throw error;
    }
  }

  /** Forgets rows that are done with, lets others wait. Not those that somebody else took since. */
  async finish(
    entries: readonly ErrorOutboxEntry[],
    finisher: string,
    isDone: boolean,
  ): Promise<void> {
    if (isDone) for (const { id } of entries) this.#unsettled.set(id, null);
    try {
      await this.transaction((records) => {
        for (const { id } of entries) {
          const request: IDBRequest<ErrorOutboxEntry | undefined> = records.get(id);
          request.onsuccess = () => {
            if (request.result?.owner !== finisher) return;
            const { owner: _owner, lease: _lease, ...row } = request.result;
            const attempts = row.attempts + 1;
            const next = Date.now() + errorOutboxRetryDelay(attempts);
            if (isDone) records.delete(id);
            else records.put({ ...row, attempts, next });
          };
        }
      });
    } finally {
      this.#settle(entries);
    }
  }

  stats(): Promise<{ entries: number; bytes: number; oldestAgeMs: number }> {
    return this.transaction((records, answer) => {
      const now = Date.now();
      const rows: ErrorOutboxEntry[] = [];
      const sum = () =>
        answer({
          entries: rows.length,
          bytes: rows.reduce((total, { bytes }) => total + bytes, 0),
          oldestAgeMs: rows[0] ? now - rows[0].created : 0,
        });
      walk(records, (row) => void (row.expires > now && rows.push(row)), sum);
    });
  }

  #settle(entries: readonly ErrorOutboxEntry[]): void {
    for (const { id } of entries) this.#unsettled.delete(id);
  }

  clear(): Promise<void> {
    this.#unsettled.clear();
    return this.transaction((records) => void records.clear());
  }

  close(): void {
    this.#isClosed = true;
    this.#opening?.then(
      (database) => database.close(),
      () => {},
    );
  }
}

/** Shows all rows, the oldest first, then says that there are no more. */
function walk(
  records: IDBObjectStore,
  see: (row: ErrorOutboxEntry) => void,
  end: () => void,
): void {
  const request = records.index("created").openCursor();
  request.onsuccess = () => {
    const cursor = request.result;
    if (!cursor) return end();
    see(cursor.value);
    cursor.continue();
  };
}
