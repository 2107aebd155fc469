import { isWorthKeeping, type SavedPosition } from "@/shell/navigation/scroll-positions";
import { indexOfKey, type MessageListItem } from "./items";

export const LIST_WINDOW_METRICS = {
  initial: 24,
  /** How much an edge adds. */
  page: 40,
  /** A larger window slides instead of growing. */
  largest: 180,
  idleTarget: 80,
  idleStep: 12,
  idleWaitMs: 200,
  /** How far ahead of the edges rows are brought in. */
  lookAheadPx: 750,
  /** So near the end new messages are followed. */
  nearEndPx: 300,
  wideFromPx: 880,
  stickyBandPx: 40,
  /** Between the top and the unread divider. */
  dividerTopPx: 12,
  /** What is shown above the divider. */
  beforeDivider: 4,
} as const;

const { initial, page, largest, idleTarget, idleStep } = LIST_WINDOW_METRICS;

/** The part of the list that is drawn, counted from its end: `endOffset` items are hidden there. */
export type ListWindow = { readonly endOffset: number; readonly size: number };

export const initialWindow: ListWindow = { endOffset: 0, size: initial };

export function rangeOf({ endOffset, size }: ListWindow, count: number) {
  const end = Math.max(0, count - endOffset);
  return { start: Math.max(0, end - size), end };
}

/** The next window upwards; null when older messages have to be loaded for it. */
export function up(window: ListWindow, count: number): ListWindow | null {
  if (rangeOf(window, count).start === 0) return null;
  const size = window.size + page;
  const excess = Math.max(0, size - largest);
  return { endOffset: window.endOffset + excess, size: size - excess };
}

/** The next window downwards; null when newer messages have to be loaded for it. */
export function down({ endOffset, size }: ListWindow): ListWindow | null {
  if (endOffset <= 0) return null;
  const taken = Math.min(page, endOffset);
  return { endOffset: endOffset - taken, size: Math.min(largest, size + taken) };
}

/** A little more while nothing else happens; null when there is enough. */
export const grown = ({ endOffset, size }: ListWindow, count: number): ListWindow | null =>
  size < idleTarget && count - endOffset > size
    ? { endOffset, size: Math.min(idleTarget, size + idleStep) }
    : null;

/** A fresh window with an item in its middle. */
export const windowAround = (index: number, count: number): ListWindow => ({
  endOffset: count - Math.min(count, Math.max(index + initial / 2, initial)),
  size: initial,
});

/** At the very end. */
export const tailWindow = ({ size }: ListWindow): ListWindow => ({
  endOffset: 0,
  size: Math.max(size, initial),
});

/**
 * The window after the items changed. A list that follows its end takes in what is new there; any
 * other ends where it did, however much came behind or in front. Null when none of its messages is
 * left; another part of the same day begins with the same date.
 */
export function afterChange(
  window: ListWindow,
  before: readonly MessageListItem[],
  now: readonly MessageListItem[],
  follows: boolean,
): ListWindow | null {
  const { start, end } = rangeOf(window, before.length);
  if (end === 0) return null;
  const isEndSame = before[end - 1]?.id === now[now.length - window.endOffset - 1]?.id;
  if (isEndSame) return window;
  const places = new Map(now.map(({ id }, index) => [id, index]));
  for (let index = end - 1; index >= start; index--) {
    const item = before[index];
    const place = item && "row" in item ? places.get(item.id) : undefined;
    if (place === undefined) continue;
    const hidden = now.length - place - 1;
    return follows
      ? { endOffset: 0, size: Math.min(largest, window.size + hidden) }
      : { endOffset: hidden, size: window.size };
  }
  return null;
}

export type InitialMode =
  | { readonly mode: "saved"; readonly anchorKey: string; readonly anchorTop: number }
  | { readonly mode: "unread"; readonly rowKey: string }
  | { readonly mode: "bottom" };

/** Where a list opens; null while it is empty. */
export function chooseInitialListMode(
  items: readonly MessageListItem[],
  saved: SavedPosition | undefined,
): InitialMode | null {
  if (items.length === 0) return null;
  if (saved?.anchorKey && isWorthKeeping(saved)) {
    const { anchorKey, anchorTop = 0 } = saved;
    if (indexOfKey(items, anchorKey) >= 0) return { mode: "saved", anchorKey, anchorTop };
  }
  const divider = items.find(({ kind }) => kind === "unread");
  return divider ? { mode: "unread", rowKey: divider.key } : { mode: "bottom" };
}

/** The item that a list opens with; -1 for its end. */
export function indexOfStart(items: readonly MessageListItem[], mode: InitialMode | null): number {
  if (!mode || mode.mode === "bottom") return -1;
  return indexOfKey(items, mode.mode === "saved" ? mode.anchorKey : mode.rowKey);
}

/** How many items the first window hides at the end. */
export function initialListWindow(
  items: readonly MessageListItem[],
  mode: InitialMode | null,
  size: number = initial,
): number {
  const index = indexOfStart(items, mode);
  if (index < 0) return 0;
  const { beforeDivider } = LIST_WINDOW_METRICS;
  const end = mode?.mode === "saved" ? index + size / 2 : Math.max(0, index - beforeDivider) + size;
  return items.length - Math.min(items.length, Math.max(end, size));
}
