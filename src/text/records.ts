/** A value that may be missing, whichever way its source says so. */
export type Maybe<T> = T | null | undefined;

/** Records by the text of their ids. The client's tables and a `Map` both serve. */
export type RecordsById<Row> = { get(id: string): Row | undefined };

/** The record of an id that may be missing. */
export function recordOf<Row>(records: Maybe<RecordsById<Row>>, id: string | null) {
  return id === null ? undefined : records?.get(id);
}
