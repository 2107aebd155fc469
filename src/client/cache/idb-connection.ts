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
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
    request.onblocked = () => {
      // A page that sleeps can't close its connection, and nobody knows for how long.
      reject(new Error("another page keeps the database open"));
      request.onsuccess = () => request.result?.close();
    };
  });
}
