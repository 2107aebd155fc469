import { type RefObject, useLayoutEffect } from "react";

type ElementRef = RefObject<HTMLElement | null>;

/** What floats over the ends of a list, such as the head of a chat and its composer. */
export type FloatingEnds = { readonly top?: ElementRef; readonly bottom?: ElementRef };

/** Empty elements that are as high as what floats there. */
export type EndSpaces = {
  readonly top: readonly ElementRef[];
  readonly bottom: readonly ElementRef[];
};

const makeRoom = (floating: ElementRef | undefined, spaces: readonly ElementRef[]) => {
  const height = `${floating?.current?.offsetHeight ?? 0}px`;
  for (const { current } of spaces) if (current) current.style.height = height;
};

/**
 * Keeps room for them. Only the empty elements change their height: any change around the rows
 * would let the browser lose the reader's place.
 */
export function useFloatingEnds(
  { top, bottom }: FloatingEnds,
  spaces: EndSpaces,
  onChange: () => void,
): void {
  useLayoutEffect(() => {
    // Before the list finds its place. What follows the list on the page isn't there yet, but it
    // will be before anything is painted.
    makeRoom(top, spaces.top);
    const observer = new ResizeObserver(() => fitBoth());
    const fitBoth = () => {
      makeRoom(top, spaces.top);
      makeRoom(bottom, spaces.bottom);
      onChange();
    };
    let isOver = false;
    queueMicrotask(() => {
      if (isOver) return;
      fitBoth();
      for (const end of [top, bottom]) if (end?.current) observer.observe(end.current);
    });
    return () => {
      isOver = true;
      observer.disconnect();
    };
  }, [top, bottom, spaces, onChange]);
}
