/** So many seconds a database may take to open. */
const PATIENCE_SECONDS = 5;

/** One of the page's databases didn't answer: nobody waits for the others until it does. */
let isSilent = false;

export type DatabaseLayout = { name: string; version: number; stores: readonly string[] };

/**
 * One page's connection to an object database: opened at its first use, given up when another page
 * needs it closed, and opened again at its next use.
 */
export class IdbConnection {
  readonly #layout: DatabaseLayout;
  #database: Promise<IDBDatabase> | null = null;

  constructor(layout: DatabaseLayout) {
    this.#layout = layout;
  }

  /**
   * Runs one transaction. The work makes its requests and gives a function that reads their results
   * once everything is stored.
   */
  async run<Result>(
    stores: string | readonly string[],
    mode: IDBTransactionMode,
    work: (transaction: IDBTransaction) => () => Result,
  ): Promise<Result> {
    this.#database ??= this.#open().catch((error) => {
      this.#database = null;
      throw error;
    });
    const transaction = (await this.#database).transaction([stores].flat(), mode);
    const readResult = work(transaction);
    // Not left to the browser, which asks the page first: one that hangs would lock out all others.
    if (mode === "readwrite") transaction.commit();
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve(readResult());
      transaction.onabort = () => reject(transaction.error);
    });
  }

  async #open(): Promise<IDBDatabase> {
    const { name, stores } = this.#layout;
    let database = await openDatabase(this.#layout);
    if (!stores.every((store) => database.objectStoreNames.contains(store))) {
      // Made by another layout of the same version: nothing in it can be relied on.
      database.close();
      await resultOf(indexedDB.deleteDatabase(name));
      database = await openDatabase(this.#layout);
    }
    const giveUp = () => {
      database.close();
      this.#database = null;
    };
    database.onversionchange = giveUp;
    database.onclose = giveUp;
    return database;
  }
}

function openDatabase({ name, version, stores }: DatabaseLayout): Promise<IDBDatabase> {
  const request = indexedDB.open(name, version);
  request.onupgradeneeded = () => {
    const database = request.result;
    for (const store of stores) {
      if (!database.objectStoreNames.contains(store)) database.createObjectStore(store);
    }
  };
  return resultOf(request);
}

function resultOf(request: IDBOpenDBRequest): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    let isAnswered = false;
    let secondsLeft = isSilent ? 0 : PATIENCE_SECONDS;
    const settle = (end: () => void) => () => {
      isAnswered = true;
      end();
    };
    const giveUp = (reason: string) => {
      reject(new Error(reason));
      request.onsuccess = () => {
        isSilent = false;
        request.result?.close();
      };
    };
    // Counted by the second: a page that slept hasn't waited.
    const watch = () => {
      if (isAnswered) return;
      if (secondsLeft-- > 0) {
        setTimeout(watch, 1000);
        return;
      }
      isSilent = true;
      giveUp("the database doesn't answer");
    };
    request.onsuccess = settle(() => resolve(request.result));
    request.onerror = settle(() => reject(request.error));
    // A page that sleeps can't close its connection, and nobody knows for how long.
    request.onblocked = settle(() => giveUp("another page keeps the database open"));
    watch();
  });
}
