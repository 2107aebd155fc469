import { LIST_WINDOW_METRICS } from "./window";

/** A row that must not move, and how far below the top of the list it stands. */
export type Anchor = { readonly row: HTMLElement; readonly top: number };

const maxAnchors = 4;

/** The first of the rows that begins at this height or below it. */
function firstBelow(rows: HTMLCollection, y: number): number {
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((rows[middle] as Element).getBoundingClientRect().top < y) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The rows by which a reader would notice that something moved: the first ones that begin in view. */
export function anchorsInView(
  rows: HTMLCollection,
  container: HTMLElement,
  inset: number,
): readonly Anchor[] {
  const listTop = container.getBoundingClientRect().top;
  const anchors: Anchor[] = [];
  const add = (row: Element | undefined) => {
    if (!(row instanceof HTMLElement) || !row.dataset.mldate) return;
    anchors.push({ row, top: row.getBoundingClientRect().top - listTop });
  };
  // The first row drawn may lose its sender's name when the one before it is drawn too.
  const first = Math.max(1, firstBelow(rows, listTop + inset));
  for (let at = first; at < rows.length && anchors.length < maxAnchors; at++) add(rows[at]);
  if (anchors.length === 0) add(rows[Math.min(first, rows.length) - 1]);
  return anchors;
}

/** What stands in the middle of the list, where the label of the day would cover it. */
const isCentred = (kind = ""): boolean => ["date", "service", "unread"].includes(kind);

/** The day of the first message in view, unless something stands in the way of its label. */
export function dateInView(
  rows: HTMLCollection,
  container: HTMLElement,
  inset: number,
): number | null {
  const viewTop = container.getBoundingClientRect().top + inset;
  const first = Math.max(0, firstBelow(rows, viewTop) - 1);
  let date: number | null = null;
  for (let at = first; at < rows.length; at++) {
    const row = rows[at] as HTMLElement;
    const { top, bottom } = row.getBoundingClientRect();
    if (bottom <= viewTop) continue;
    const { mlkind, mldate } = row.dataset;
    const isInBand = top < viewTop + LIST_WINDOW_METRICS.stickyBandPx;
    if (isInBand && isCentred(mlkind)) return null;
    date ??= mldate ? Number(mldate) : null;
    if (date === null && mlkind === "date") return null;
    if (date !== null && !isInBand) break;
  }
  return date;
}
