import { type Dispatch, type SetStateAction, useLayoutEffect, useRef } from "react";
import type { SavedPosition } from "@/shell/navigation/scroll-positions";
import { indexOfKey, type MessageListItem } from "./items";
import type { ListPlace } from "./place";
import type { ShownItems } from "./use-shown-items";
import { endsWithWritten } from "./use-written";
import {
  chooseInitialListMode,
  down,
  LIST_WINDOW_METRICS,
  type ListWindow,
  tailWindow,
} from "./window";

type Options = {
  readonly place: ListPlace;
  readonly saved: SavedPosition | undefined;
  readonly isLoading: boolean;
  readonly hasNewer: boolean;
  /** Another opening of the chat, at its newest message. */
  readonly onJumpToTail?: () => void;
  readonly hasJump: boolean;
  readonly firstUnseen: (items: readonly MessageListItem[]) => MessageListItem | undefined;
  /** More came at once, or while nobody was there, than fits the view. */
  readonly onLeftBehind: () => void;
};

type SetShown = Dispatch<SetStateAction<ShownItems>>;

/** Puts a list where it opens, and lets it follow its end. Gives what brings it to the end. */
export function useListOpening(shown: ShownItems, setShown: SetShown, options: Options) {
  const { place, saved, isLoading, hasNewer, onJumpToTail, hasJump } = options;
  const { items, window, isOpened } = shown;
  /** The end of the chat is where the user wants to be. */
  const isEndWanted = () => place.wantsEnd || endsWithWritten(items, place);
  const lastItems = useRef(items);
  const change = (next: Partial<ShownItems>) => setShown((now) => ({ ...now, ...next }));
  const changeWindow = (next: ListWindow) => change({ window: next });

  /** False when more rows have to be drawn first. */
  const standAtStart = (): boolean => {
    const mode = isEndWanted() ? null : chooseInitialListMode(items, saved);
    const isRow = mode !== null && mode.mode !== "bottom";
    const wanted = isRow && indexOfKey(items, mode.mode === "saved" ? mode.anchorKey : mode.rowKey);
    const row = wanted === false ? undefined : place.rowOf(items[wanted]?.key ?? "");
    if (!isRow || !row) {
      if (window.endOffset > 0) changeWindow({ ...window, endOffset: 0 });
      else place.toEnd();
      return window.endOffset === 0;
    }
    const top =
      mode.mode === "saved" ? mode.anchorTop : place.topInset + LIST_WINDOW_METRICS.dividerTopPx;
    const isTooLow = place.placeRow(row, top) > 2;
    const longer = isTooLow ? down(window) : null;
    if (longer) changeWindow(longer);
    // What is missing below is on its way.
    return longer === null && !(isTooLow && hasNewer);
  };

  const toEnd = () => {
    if (hasNewer && onJumpToTail) {
      place.wantsEnd = true;
      onJumpToTail();
    } else if (window.endOffset > 0) {
      place.wantsEnd = true;
      changeWindow(tailWindow(window));
    } else {
      place.wantsEnd = false;
      place.toEnd();
    }
  };

  const follow = () => {
    const before = lastItems.current;
    lastItems.current = items;
    if (place.wantsEnd) {
      if (!hasNewer) toEnd();
      return;
    }
    const newest = items.at(-1);
    if (!newest || before === items || before.some(({ id }) => id === newest.id)) return;
    if (endsWithWritten(items, place)) {
      toEnd();
    } else if (place.follows && !place.isScrolling) {
      place.toEnd();
      const first = options.firstUnseen(items);
      // Of a single high message the end is shown, as ever.
      if (first && first !== newest && !place.shows(first.key)) options.onLeftBehind();
    }
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: what the list shows decides, not who asks
  useLayoutEffect(() => {
    place.setTail(window.endOffset === 0 && !hasNewer);
    if (items.length === 0) return;
    if (isOpened) return follow();
    lastItems.current = items;
    // After a long absence the history is loaded anew, and this list would begin at its end.
    if (place.hasStood && !hasJump && !isEndWanted() && options.firstUnseen(items)) {
      options.onLeftBehind();
      return;
    }
    // A jump knows better where to go, and so does the user.
    const isPlaced = hasJump || place.wasMoved || standAtStart();
    if (isPlaced && !isLoading) {
      place.wantsEnd = false;
      place.hasStood = true;
      change({ isOpened: true });
    }
  }, [place, items, window, isOpened, isLoading, hasNewer]);

  return toEnd;
}
