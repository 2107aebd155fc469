import type { Database } from "../core/database";
import { secretKey } from "../core/secrets";

/**
 * Places in the logs as clients keep them: the generation of the logs, then the `seq` last passed.
 * A directory that was emptied begins a new generation, and no cursor of the old one fits.
 */
export class Cursors {
  readonly #generation: Buffer;

  constructor(database: Database) {
    this.#generation = Buffer.from(secretKey(database, "logs").subarray(0, 8));
  }

  make(seq: number): Uint8Array {
    const cursor = Buffer.alloc(14);
    this.#generation.copy(cursor);
    cursor.writeUIntBE(seq, 8, 6);
    return cursor;
  }

  /** Null for a cursor that isn't of these logs. */
  read(cursor: Uint8Array): number | null {
    const bytes = Buffer.from(cursor.buffer, cursor.byteOffset, cursor.length);
    if (bytes.length !== 14 || !bytes.subarray(0, 8).equals(this.#generation)) return null;
    return bytes.readUIntBE(8, 6);
  }
}
