import { useMemo, useState } from "react";
import type { MessageRow } from "@/derived/messages/message-row";
import {
  buildListItems,
  indexOfMessage,
  type ListItemOptions,
  type MessageListItem,
} from "./items";
import type { ListPlace } from "./place";
import { endsWithWritten } from "./use-written";
import {
  afterChange,
  chooseInitialListMode,
  type InitialMode,
  initialListWindow,
  initialWindow,
  type ListWindow,
  windowAround,
} from "./window";

/** What the list draws, and the items that this was decided for. */
export type ShownItems = {
  readonly items: readonly MessageListItem[];
  readonly window: ListWindow;
  /** The list stands where it opens. */
  readonly isOpened: boolean;
};

const nothing: ShownItems = { items: [], window: initialWindow, isOpened: false };

/** The items of the rows; those that stay as they were are the same objects. */
function useItems(
  rows: readonly MessageRow[],
  { lastReadMsgId, isBroadcast, hasOlder }: ListItemOptions,
) {
  const [build] = useState(() => {
    let last: readonly MessageListItem[] = [];
    return (...[from, options]: [readonly MessageRow[], ListItemOptions]) => {
      last = buildListItems(from, options, last);
      return last;
    };
  });
  return useMemo(
    () => build(rows, { lastReadMsgId, isBroadcast, hasOlder }),
    [build, rows, lastReadMsgId, isBroadcast, hasOlder],
  );
}

type Options = ListItemOptions & {
  readonly place: ListPlace;
  readonly activeMessageId: bigint | null;
};

/** The window over the items, moved along as these change. */
export function useShownItems(rows: readonly MessageRow[], options: Options) {
  const items = useItems(rows, options);
  const [state, setShown] = useState(nothing);
  const shown = state.items === items ? state : withItems(state, items, options);
  if (shown !== state) setShown(shown);
  return [shown, setShown] as const;
}

/** Where a list opens: with the user's own words, whatever is unread before them. Null while it's empty. */
export const startOf = (items: readonly MessageListItem[], place: ListPlace): InitialMode | null =>
  endsWithWritten(items, place) ? { mode: "bottom" } : chooseInitialListMode(items, place.opensAt);

function withItems(
  shown: ShownItems,
  items: readonly MessageListItem[],
  { place, activeMessageId }: Options,
): ShownItems {
  const moved = afterChange(shown.window, shown.items, items, place.wantsEnd);
  if (moved) return { ...shown, items, window: moved };
  // The first ones, or another part of the history.
  if (place.aim === "end") return { ...nothing, items };
  const target = activeMessageId === null ? -1 : indexOfMessage(items, activeMessageId);
  if (target >= 0) return { ...nothing, items, window: windowAround(target, items.length) };
  const endOffset = initialListWindow(items, startOf(items, place));
  return { ...nothing, items, window: { ...initialWindow, endOffset } };
}
