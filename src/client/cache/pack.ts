/*
 * Thousands of small records take a start longer to read and unseal than what is in them. So now and
 * then a table's rows are put together as one record. What changes afterwards lies beside it.
 */

/** Where the pack lies among the rows; no id looks like this. */
export const PACK_KEY = "*";

/** Stands for a row that is gone, and may still be in the pack. No row begins with this byte. */
export const GONE = Uint8Array.of(0);

const LENGTH_BYTES = 4;

/** The length of the list of keys and sizes, that list as JSON, and the rows. */
export function pack(rows: ReadonlyMap<string, Uint8Array>): Uint8Array {
  const sizes = [...rows].map(([key, row]) => [key, row.length]);
  const head = new TextEncoder().encode(JSON.stringify(sizes));
  let offset = LENGTH_BYTES + head.length;
  const whole = new Uint8Array(
    [...rows.values()].reduce((sum, { length }) => sum + length, offset),
  );
  new DataView(whole.buffer).setUint32(0, head.length);
  whole.set(head, LENGTH_BYTES);
  for (const row of rows.values()) {
    whole.set(row, offset);
    offset += row.length;
  }
  return whole;
}

function unpack(whole: Uint8Array): Map<string, Uint8Array> {
  const view = new DataView(whole.buffer, whole.byteOffset, whole.byteLength);
  let offset = LENGTH_BYTES + view.getUint32(0);
  const head = new TextDecoder().decode(whole.subarray(LENGTH_BYTES, offset));
  const sizes: [key: string, size: number][] = JSON.parse(head);
  return new Map(
    sizes.map(([key, size]) => {
      offset += size;
      return [key, whole.subarray(offset - size, offset)];
    }),
  );
}

/** All rows of a table: those of the pack, unless a record beside it is newer. */
export function withPacked({
  [PACK_KEY]: packed,
  ...records
}: Readonly<Record<string, Uint8Array>>): Map<string, Uint8Array> {
  const rows = packed ? unpack(packed) : new Map<string, Uint8Array>();
  for (const [key, row] of Object.entries(records)) {
    if (row.length === GONE.length && row[0] === GONE[0]) rows.delete(key);
    else rows.set(key, row);
  }
  return rows;
}
