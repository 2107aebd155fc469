import type { PageRequest } from "@proto/ulmera/v1/rpc/common_pb";
import { invalid } from "./refusals";

/** A row's place in a list: the values by which the list is sorted. */
type Place = readonly (string | number)[];
export type Page<From extends Place = Place> = { limit: number; after: From };

const LARGEST = 100;
const LONGEST_CURSOR = 256;

/**
 * What a page request asks for. `usual` is the size when the caller leaves it open, `start` a place
 * before the first row.
 */
export function pageOf<From extends Place | []>(
  request: PageRequest | undefined,
  usual: number,
  start: From,
): Page<From> {
  const { cursor, limit } = request ?? { cursor: new Uint8Array(), limit: 0 };
  if (limit < 0 || limit > LARGEST) throw invalid(`a page has at most ${LARGEST} entries`);
  if (cursor.length > LONGEST_CURSOR) throw invalid("the cursor is too long");
  return { limit: limit || usual, after: cursor.length > 0 ? placeOf(cursor, start) : start };
}

function placeOf<From extends Place | []>(cursor: Uint8Array, start: From): From {
  let place: unknown;
  try {
    place = JSON.parse(new TextDecoder().decode(cursor));
  } catch {
    // Refused below, like every cursor that the service didn't make.
  }
  const fits =
    Array.isArray(place) &&
    place.length === start.length &&
    place.every((part, index) => typeof part === typeof start[index]);
  if (!fits) throw invalid("the cursor belongs to another list");
  return place as unknown as From;
}

/** Cuts rows to a page. One row more than the limit tells that another page follows. */
export function cutPage<Row>(rows: readonly Row[], page: Page, placeOfRow: (row: Row) => Place) {
  const last = rows.length > page.limit ? rows[page.limit - 1] : undefined;
  const nextCursor = new TextEncoder().encode(last ? JSON.stringify(placeOfRow(last)) : "");
  return { rows: rows.slice(0, page.limit), page: { nextCursor } };
}
