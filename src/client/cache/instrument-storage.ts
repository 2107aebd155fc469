/*
 * Wraps a storage so that each call runs inside a telemetry operation under the given parent.
 * Tables are wrapped when they are asked for, and their calls go on to the inner table with
 * arguments and results unchanged.
 */
import type { OperationTelemetry } from "@/telemetry/operations";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import type { CacheStorage, StorageTable } from "./storage";

/** Makes every use of the storage an operation of its own. */
export function instrumentStorage(
  storage: CacheStorage,
  telemetry: OperationTelemetry,
  parent?: TraceCarrier,
): CacheStorage {
  const instrument = <Value>(name: string, table: StorageTable<Value>): StorageTable<Value> => {
    const run = <Result>(operation: string, work: () => Promise<Result>) =>
      telemetry.run(`cache.${name}.${operation}`, work, parent);
    // For the table "users" and "get" the operation is called cache.users.get.
    return {
      get: (key) => run("get", () => table.get(key)),
      set: (key, value) => run("set", () => table.set(key, value)),
      del: (key) => run("delete", () => table.del(key)),
      clear: () => run("clear", () => table.clear()),
      write: (rows, options) => run("write", () => table.write(rows, options)),
      getAll: () =>
        telemetry.run(
          `cache.${name}.getAll`,
          async (operation) => {
            // Uses telemetry.run directly, since it needs the operation to note how many rows were
            // read.
            const rows = await table.getAll();
            operation.event("cache.read", { table: name, entries: Object.keys(rows).length });
            return rows;
          },
          parent,
        ),
    };
  };
  return {
    table: (name) => instrument(name, storage.table(name)),
    blobTable: (name) => instrument(name, storage.blobTable(name)),
    // Only writes made on the storage itself get this name; those made through a table carry the
    // table's.
    write: (writes) => telemetry.run("cache.write", () => storage.write(writes), parent),
    wipe: () => telemetry.run("cache.wipe", () => storage.wipe(), parent),
  };
}
