import { type DescMessage, fromBinary, type MessageShape, toBinary } from "@bufbuild/protobuf";
import type { Database, SqlValue } from "./database";

/** The value of a column beside the record: something to find it by. */
type Column<Record> = (record: Record, owner: string) => SqlValue;

export type TableShape<Schema extends DescMessage> = {
  name: string;
  schema: Schema;
  /** The first `key` columns are the primary key, in their order. */
  columns: { [column: string]: Column<MessageShape<Schema>> };
  key: number;
  indexes?: readonly string[];
};

/**
 * Records of one kind, stored as they travel, beside the columns they are found by. Where a record
 * doesn't say whose it is (a draft, a contact), the owner is given with it.
 */
export class RecordTable<Schema extends DescMessage> {
  readonly #database: Database;
  readonly #schema: Schema;
  readonly #shape: TableShape<Schema>;
  readonly #put: string;
  readonly #byKey: string;

  constructor(database: Database, shape: TableShape<Schema>) {
    this.#database = database;
    this.#schema = shape.schema;
    this.#shape = shape;
    const names = Object.keys(shape.columns);
    const places = names.map(() => "?").join(", ");
    const changed = [...names.slice(shape.key), "body"].map((name) => `${name} = excluded.${name}`);
    // Not REPLACE: a record keeps its row, by which others know it.
    this.#put = `INSERT INTO ${shape.name} (${names.join(", ")}, body) VALUES (${places}, ?)
      ON CONFLICT (${names.slice(0, shape.key).join(", ")}) DO UPDATE SET ${changed.join(", ")}`;
    this.#byKey = names
      .slice(0, shape.key)
      .map((name) => `${name} = ?`)
      .join(" AND ");
  }

  static layout<Schema extends DescMessage>(shape: TableShape<Schema>): string {
    const columns = Object.keys(shape.columns);
    const key = columns.slice(0, shape.key).join(", ");
    const indexes = (shape.indexes ?? []).map(
      (columns, index) => `CREATE INDEX ${shape.name}_${index} ON ${shape.name} (${columns});`,
    );
    return [
      `CREATE TABLE ${shape.name} (${columns.join(", ")}, body BLOB, PRIMARY KEY (${key}));`,
      ...indexes,
    ].join("\n");
  }

  put(record: MessageShape<Schema>, owner = ""): void {
    const values = Object.values(this.#shape.columns).map((column) => column(record, owner));
    this.#database.run(this.#put, ...values, toBinary(this.#schema, record));
  }

  /** The record of a whole primary key. */
  get(...key: SqlValue[]): MessageShape<Schema> | undefined {
    return this.first(this.#byKey, ...key);
  }

  has(...key: SqlValue[]): boolean {
    return this.count(this.#byKey, ...key) > 0;
  }

  /** Answers whether there was such a record. */
  delete(...key: SqlValue[]): boolean {
    return this.deleteWhere(this.#byKey, ...key) > 0;
  }

  /** `condition` may end in ORDER BY and LIMIT. Values never stand in it, only question marks. */
  where(condition: string, ...values: SqlValue[]): MessageShape<Schema>[] {
    return this.#database
      .all<{ body: Uint8Array }>(
        `SELECT body FROM ${this.#shape.name} WHERE ${condition}`,
        ...values,
      )
      .map(({ body }) => fromBinary(this.#schema, body));
  }

  first(condition: string, ...values: SqlValue[]): MessageShape<Schema> | undefined {
    const row = this.#database.one<{ body: Uint8Array }>(
      `SELECT body FROM ${this.#shape.name} WHERE ${condition} LIMIT 1`,
      ...values,
    );
    return row && fromBinary(this.#schema, row.body);
  }

  count(condition: string, ...values: SqlValue[]): number {
    const row = this.#database.one<{ n: number }>(
      `SELECT COUNT(*) AS n FROM ${this.#shape.name} WHERE ${condition}`,
      ...values,
    );
    return row?.n ?? 0;
  }

  deleteWhere(condition: string, ...values: SqlValue[]): number {
    return this.#database.run(`DELETE FROM ${this.#shape.name} WHERE ${condition}`, ...values);
  }
}
