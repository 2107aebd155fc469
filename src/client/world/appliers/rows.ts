import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";

/** Stores a record under its id. An event without the one or the other changes nothing. */
export function putRow<Row>(
  table: TableStore<Row>,
  id: Uuid | undefined,
  row: Row | undefined,
): void {
  const key = uuidToString(id);
  if (key !== null && row !== undefined) table.setKey(key, row);
}

export function deleteRow<Row>(table: TableStore<Row>, id: Uuid | undefined): void {
  const key = uuidToString(id);
  if (key !== null) table.delKey(key);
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
