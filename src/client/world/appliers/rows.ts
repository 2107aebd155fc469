import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";

/** By table: the records that events have removed. */
const removed = new WeakMap<object, Set<string>>();

/** Whether an event has removed it: an answer that comes late would bring it back for good. */
export const wasRemoved = (table: object, key: string): boolean =>
  removed.get(table)?.has(key) ?? false;

/** Stores a record under its id. An event without the one or the other changes nothing. */
export function putRow<Row>(
  table: TableStore<Row>,
  id: Uuid | undefined,
  row: Row | undefined,
): void {
  const key = uuidToString(id);
  if (key === null || row === undefined) return;
  removed.get(table)?.delete(key);
  table.setKey(key, row);
}

export function deleteRow<Row>(table: TableStore<Row>, id: Uuid | undefined): void {
  const key = uuidToString(id);
  if (key === null) return;
  const keys = removed.get(table) ?? new Set();
  removed.set(table, keys.add(key));
  table.delKey(key);
}

export const isSameId = (a: Uuid | undefined, b: Uuid | undefined): boolean =>
  a !== undefined && uuidToString(a) === uuidToString(b);

/** The list with the row in place of the one that stands for the same thing, else at the end. */
export function replaceOrAppend<Row>(
  rows: readonly Row[] | undefined,
  row: Row,
  isSame: (known: Row) => boolean,
): readonly Row[] {
  const place = rows?.findIndex(isSame) ?? -1;
  return place < 0 ? [...(rows ?? []), row] : (rows as readonly Row[]).with(place, row);
}
