import { type Dispatch, type SetStateAction, useLayoutEffect, useRef } from "react";
import { indexOfMessage, type MessageListItem, rowsOfItem } from "./items";
import type { ListPlace } from "./place";
import { type ShownItems, startOf } from "./use-shown-items";
import { endsWithWritten } from "./use-written";
import { down, indexOfStart, LIST_WINDOW_METRICS, type ListWindow, tailWindow } from "./window";

type Options = {
  readonly place: ListPlace;
  readonly isLoading: boolean;
  readonly hasNewer: boolean;
  readonly onJumpToTail?: () => Promise<boolean>;
  /** The message that the list goes to; null for none. */
  readonly activeMessageId: bigint | null;
  readonly firstUnseen: (items: readonly MessageListItem[]) => MessageListItem | undefined;
  /** More came at once, or while nobody was there, than fits the view. */
  readonly onLeftBehind: () => void;
};

type SetShown = Dispatch<SetStateAction<ShownItems>>;

/** Puts a list where it opens, and lets it follow its end. Gives what brings it to the end. */
export function useListOpening(shown: ShownItems, setShown: SetShown, options: Options) {
  const { place, isLoading, hasNewer, onJumpToTail, activeMessageId, onLeftBehind } = options;
  const { items, window, isOpened } = shown;
  /** The items as they changed last, and whether newer ones were missing then. */
  const last = useRef({ items, hadNewer: hasNewer });
  const change = (next: Partial<ShownItems>) => setShown((now) => ({ ...now, ...next }));
  const changeWindow = (next: ListWindow) => change({ window: next });

  const toEnd = () => {
    if (hasNewer && onJumpToTail) {
      place.awaitEnd();
      void onJumpToTail().then((isThere) => isThere || place.giveUpEnd());
    } else if (window.endOffset > 0) {
      place.awaitEnd();
      changeWindow(tailWindow(window));
    } else {
      place.toEnd();
    }
  };

  /** False when more rows have to be drawn or loaded first. */
  const standAtStart = (): boolean => {
    const mode = startOf(items, place);
    const row = place.rowOf(items[indexOfStart(items, mode)]?.key ?? "");
    if (!row) {
      if (window.endOffset > 0) changeWindow({ ...window, endOffset: 0 });
      else place.placeAtEnd();
      return window.endOffset === 0;
    }
    const top =
      mode?.mode === "saved" ? mode.anchorTop : place.topInset + LIST_WINDOW_METRICS.dividerTopPx;
    const isTooLow = place.placeRow(row, top) > 2;
    const longer = isTooLow ? down(window) : null;
    if (longer) changeWindow(longer);
    // What is missing below is on its way.
    return longer === null && !(isTooLow && hasNewer);
  };

  const open = () => {
    // Whoever writes at once after a jump gets the end of the chat, where its message isn't.
    const hasJump = activeMessageId !== null && indexOfMessage(items, activeMessageId) >= 0;
    if (place.aim === "start" && !hasJump) {
      // After a long absence the history is loaded anew, and this list would begin at its end.
      const isBehind =
        place.hasOpened && !endsWithWritten(items, place) && options.firstUnseen(items);
      if (isBehind) return onLeftBehind();
      if (!standAtStart()) return;
    }
    if (isLoading) return;
    place.finishOpening();
    change({ isOpened: true });
  };

  const follow = ({ items: before, hadNewer }: typeof last.current) => {
    const newest = items.at(-1);
    if (!newest || before === items) return;
    const first = options.firstUnseen(items);
    const isNewEnd = !before.some(({ id }) => id === newest.id);
    const isOnItsWay = rowsOfItem(newest).at(-1)?.pendingRandomId !== undefined;
    // Words that waited for a line arrive below all that was missed meanwhile.
    if (isNewEnd && endsWithWritten(items, place) && (isOnItsWay || !first)) {
      toEnd();
    } else if ((place.follows || (place.hasFollowed && !hadNewer)) && !place.isScrolling) {
      if (isNewEnd) place.toEnd();
      // Of a single high message the end is shown, as ever.
      if (first && first !== newest && !place.shows(first.key)) onLeftBehind();
    }
  };

  useLayoutEffect(() => {
    if (!isOpened) place.openAnew();
  }, [place, isOpened]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what the list shows decides, not who asks
  useLayoutEffect(() => {
    place.setTail(window.endOffset === 0 && !hasNewer);
    if (items.length === 0) return;
    const before = last.current;
    // That nothing is missing any more may be known before the last of it is here.
    if (items !== before.items) last.current = { items, hadNewer: hasNewer };
    if (place.aim === "end" && !hasNewer) toEnd();
    else if (isOpened) follow(before);
    if (!isOpened) open();
  }, [place, items, window, isOpened, isLoading, hasNewer]);

  return toEnd;
}
