import { type RefObject, useEffect, useEffectEvent } from "react";
import type { MessageRow } from "@/derived/messages/message-row";
import { clamp } from "@/lib/clamp";
import { type MessageListItem, rowsOfItem } from "./items";
import type { ListPlace } from "./place";

/** So far up or down a press becomes a drag. */
const leastMovePx = 8;
/** So near the edge the list moves on. */
const edgePx = 56;
const fastestPx = 22;
/** Left of every message: who stands at this height. */
const probePx = 24;

type Point = { readonly x: number; readonly y: number };

type Drag = {
  readonly start: Point;
  readonly startId: string;
  /** The press was beside the messages. */
  readonly isBeside: boolean;
  /** What was selected before, and stays so. */
  readonly before: ReadonlySet<string>;
  isActive: boolean;
  pointer: Point;
  frame: number;
};

type Options = {
  readonly place: ListPlace;
  readonly container: RefObject<HTMLElement | null>;
  readonly items: readonly MessageListItem[];
  readonly isSelectionMode: boolean;
  readonly selectedMessageIds: ReadonlySet<string>;
  readonly onSelectRange?: (ids: readonly string[]) => void;
  readonly onToggleSelected: (row: MessageRow) => void;
};

/**
 * The messages from one to another, in the order of the list, without the notices between them; none
 * when one of the two is gone.
 */
export function idsBetween(
  items: readonly MessageListItem[],
  oneId: string,
  otherId: string,
): string[] {
  // An album goes whole, also when it is one of the two ends.
  const groups = items.map(rowsOfItem);
  const indexOf = (id: string) =>
    groups.findIndex((rows) => rows.some(({ msgId }) => String(msgId) === id));
  const [first = -1, last = -1] = [indexOf(oneId), indexOf(otherId)].sort((a, b) => a - b);
  if (first < 0) return [];
  const sent = items
    .slice(first, last + 1)
    .filter(({ kind }) => kind === "message")
    .flatMap((item) => rowsOfItem(item).filter(({ msgId }) => msgId > 0n));
  return sent.map(({ msgId }) => String(msgId));
}

/** How far the list moves in a frame while the pointer is near one of its edges. */
export function dragScrollStep(
  y: number,
  { top, bottom }: { top: number; bottom: number },
): number {
  if (y < top + edgePx) return -Math.min(fastestPx, top + edgePx - y);
  return y > bottom - edgePx ? Math.min(fastestPx, y - bottom + edgePx) : 0;
}

/** A mouse drawn over the messages selects them. */
export function useDragSelection({ place, container, items, ...options }: Options): void {
  const { isSelectionMode, selectedMessageIds, onSelectRange, onToggleSelected } = options;

  const idAt = ({ x, y }: Point): string | undefined => {
    const message = document
      .elementFromPoint(x, y)
      ?.closest<HTMLElement>("[data-middle-message-id]");
    return message && container.current?.contains(message)
      ? message.dataset.middleMessageId
      : undefined;
  };
  const idBeside = ({ y }: Point): string | undefined =>
    idAt({ x: (container.current?.getBoundingClientRect().left ?? 0) + probePx, y });
  /** Where messages are in view, in the page. */
  const bounds = () => {
    const { root, top, bottom } = place.view;
    const box = root.getBoundingClientRect();
    return { top: box.top + top, bottom: box.bottom - bottom };
  };

  const selectTo = useEffectEvent((drag: Drag, id: string) => {
    const range = idsBetween(items, drag.startId, id);
    if (range.length > 0) onSelectRange?.([...new Set([...drag.before, ...range])]);
  });

  const scrollAlong = (drag: Drag) => {
    const { top, bottom } = bounds();
    const step = dragScrollStep(drag.pointer.y, { top, bottom });
    if (step !== 0 && container.current) {
      container.current.scrollTop += step;
      const y = clamp(drag.pointer.y, top + 2, bottom - 2);
      const id = idBeside({ x: 0, y });
      if (id) selectTo(drag, id);
    }
    drag.frame = requestAnimationFrame(() => scrollAlong(drag));
  };

  const move = useEffectEvent((drag: Drag, event: PointerEvent) => {
    drag.pointer = { x: event.clientX, y: event.clientY };
    const id = idAt(drag.pointer) ?? idBeside(drag.pointer);
    if (!drag.isActive) {
      const hasMoved = Math.abs(drag.pointer.y - drag.start.y) >= leastMovePx;
      if (!id || id === drag.startId || !hasMoved) return;
      drag.isActive = true;
      getSelection()?.removeAllRanges();
      drag.frame = requestAnimationFrame(() => scrollAlong(drag));
    }
    event.preventDefault();
    if (id) selectTo(drag, id);
  });

  const release = useEffectEvent(({ isActive, isBeside, startId, frame }: Drag) => {
    cancelAnimationFrame(frame);
    if (isActive || !isBeside || !isSelectionMode) return;
    const row = items.flatMap(rowsOfItem).find(({ msgId }) => String(msgId) === startId);
    if (row) onToggleSelected(row);
  });

  const begin = useEffectEvent((event: PointerEvent): Drag | null => {
    if (!onSelectRange || event.button !== 0 || event.pointerType === "touch") return null;
    // Nothing but the scroll bar lies in the container itself.
    if (event.target === container.current) return null;
    const isOnText = (event.target as Element).closest("[data-msg-text]") !== null;
    if (isOnText && !isSelectionMode) return null;
    const start = { x: event.clientX, y: event.clientY };
    const onId = idAt(start);
    const startId = onId ?? idBeside(start);
    if (!startId) return null;
    const before = isSelectionMode ? selectedMessageIds : new Set<string>();
    const isBeside = onId === undefined;
    return { start, startId, isBeside, before, isActive: false, pointer: start, frame: 0 };
  });

  useEffect(() => {
    const list = container.current;
    let ending = new AbortController();
    const press = (event: PointerEvent) => {
      const drag = begin(event);
      if (!drag) return;
      ending.abort();
      ending = new AbortController();
      const end = () => {
        ending.abort();
        release(drag);
      };
      const { signal } = ending;
      signal.addEventListener("abort", () => cancelAnimationFrame(drag.frame));
      window.addEventListener("pointermove", (moved) => move(drag, moved), { signal });
      window.addEventListener("pointerup", end, { signal });
      window.addEventListener("pointercancel", end, { signal });
    };
    list?.addEventListener("pointerdown", press);
    return () => {
      list?.removeEventListener("pointerdown", press);
      ending.abort();
    };
  }, [container]);
}
