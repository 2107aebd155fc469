import { closeSync, mkdirSync, mkdtempSync, openSync, readdirSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import Libsql from "libsql";
import { StartProblem } from "./start-problem";

export type SqlValue = string | number | bigint | null | Uint8Array;
export type SqlRow = Record<string, SqlValue>;

/** Takes its values as one list: the driver fails on a single null and crashes on a single blob. */
type Statement = {
  run(values: SqlValue[]): { changes: number };
  get(values: SqlValue[]): unknown;
  all(values: SqlValue[]): unknown[];
};

const FILE = "ulmera.db";
const LOCK = "lock.db";
/** How long a call waits while another program holds the database. */
const PATIENCE_MS = 2000;

/** The service's one database: synchronous, so that a call's work is never interleaved. */
export class Database {
  readonly #lock: Libsql.Database;
  readonly #connection: Libsql.Database;
  readonly #statements = new Map<string, Statement>();

  constructor(folder: string) {
    openFolder(folder);
    this.#lock = lockFolder(folder);
    try {
      this.#connection = new Libsql(join(folder, FILE));
      this.#connection.pragma(`busy_timeout = ${PATIENCE_MS}`);
      this.#connection.pragma("journal_mode = WAL");
      this.#connection.pragma("synchronous = FULL");
    } catch (error) {
      this.#lock.close();
      throw error;
    }
  }

  exec(sql: string): void {
    this.#connection.exec(sql);
  }

  /** Runs a writing statement and answers how many rows it changed. */
  run(sql: string, ...values: SqlValue[]): number {
    const write = () => this.#prepared(sql).run(values).changes;
    // On its own, a statement that finds the database locked stays open and no transaction can end.
    return this.#connection.inTransaction ? write() : this.transaction(write);
  }

  one<Row = SqlRow>(sql: string, ...values: SqlValue[]): Row | undefined {
    const row = this.#prepared(sql).get(values) as (Row & { _metadata?: unknown }) | undefined;
    // The driver puts its timing beside the columns.
    if (row) delete row._metadata;
    return row;
  }

  all<Row = SqlRow>(sql: string, ...values: SqlValue[]): Row[] {
    const rows = this.#prepared(sql).all(values) as Record<string, unknown>[];
    for (const row of rows) {
      for (const [name, value] of Object.entries(row)) {
        // Here, and only here, the driver gives blobs without their view of bytes.
        if (typeof value === "object" && value && !ArrayBuffer.isView(value)) {
          row[name] = new Uint8Array(value as ArrayBuffer);
        }
      }
    }
    return rows as Row[];
  }

  /** All or nothing, and durable when it returns. */
  transaction<T>(work: () => T): T {
    this.#connection.exec("BEGIN IMMEDIATE");
    try {
      const result = work();
      this.#connection.exec("COMMIT");
      return result;
    } catch (error) {
      if (this.#connection.inTransaction) this.#connection.exec("ROLLBACK");
      throw error;
    }
  }

  /** Deletes everything and makes the tables of a layout, all or nothing. */
  reset(layouts: readonly string[], version: number): void {
    this.transaction(() => {
      // A virtual table takes those along in which it keeps its data.
      const tables = this.all<{ name: string }>(
        `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'
          ORDER BY sql LIKE 'CREATE VIRTUAL%' DESC`,
      );
      for (const { name } of tables) this.exec(`DROP TABLE IF EXISTS "${name}"`);
      for (const layout of layouts) this.exec(layout);
      this.exec(`PRAGMA user_version = ${version}`);
    });
    this.#statements.clear();
  }

  close(): void {
    this.#statements.clear();
    this.#connection.close();
    unlock(this.#lock);
  }

  #prepared(sql: string): Statement {
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#connection.prepare(sql) as Statement;
      this.#statements.set(sql, statement);
    }
    return statement;
  }
}

/** Fails with a sentence when a service couldn't keep its data there, or another one does. */
export function checkFolder(folder: string): void {
  openFolder(folder);
  unlock(lockFolder(folder));
}

/** Whoever names a folder of their own by mistake keeps what is in it. */
function openFolder(folder: string): void {
  let names: string[];
  try {
    mkdirSync(folder, { recursive: true });
    names = readdirSync(folder);
  } catch (error) {
    throw new StartProblem(`The directory ${folder} can't be used: ${(error as Error).message}`);
  }
  const ours = names.filter((name) => name.startsWith(FILE) || name.startsWith(LOCK));
  // All that a first start leaves behind when it dies at once.
  const isUnused = names.every((name) => name.startsWith(LOCK));
  if (!names.includes(FILE) && !isUnused) {
    throw new StartProblem(
      `The directory ${folder} holds something else. Choose an empty or new one with --data.`,
    );
  }
  try {
    rmdirSync(mkdtempSync(join(folder, LOCK)));
    for (const name of ours) closeSync(openSync(join(folder, name), "r+"));
  } catch {
    // The database would open all the same, and fail whoever signs in.
    throw new StartProblem(
      `Ulmera may not write to ${folder}: it is read-only or another user's. Choose another directory with --data.`,
    );
  }
}

/**
 * Keeps other processes out of the directory. An open transaction on a file of its own is the lock:
 * the system ends it with the process, however that dies.
 */
function lockFolder(folder: string): Libsql.Database {
  const lock = new Libsql(join(folder, LOCK));
  try {
    lock.exec("BEGIN EXCLUSIVE");
    return lock;
  } catch (error) {
    lock.close();
    if (!(error as { code?: string }).code?.startsWith("SQLITE_BUSY")) throw error;
    throw new StartProblem(`Another process uses ${folder}.`);
  }
}

function unlock(lock: Libsql.Database): void {
  lock.exec("ROLLBACK");
  lock.close();
}
