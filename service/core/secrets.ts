import { randomBytes } from "node:crypto";
import type { Database } from "./database";

/** A key that lies in the database and is made at its first use: it lives as long as the data. */
export function secretKey(database: Database, name: string): Uint8Array {
  const read = () =>
    database.one<{ value: Uint8Array }>('SELECT value FROM "values" WHERE name = ?', name)?.value;
  const known = read();
  if (known) return known;
  const made = randomBytes(32);
  database.run('INSERT INTO "values" (name, value) VALUES (?, ?)', name, made);
  return made;
}
