const enough = 0.55;

type Sight = Pick<IntersectionObserverEntry, "intersectionRatio"> & {
  readonly intersectionRect: { readonly height: number };
  readonly rootBounds: { readonly height: number } | null;
};

/** Most of a message was in view; of one that is higher than the list, most of the list. */
export const isSeen = ({ intersectionRatio, intersectionRect, rootBounds }: Sight): boolean =>
  intersectionRatio >= enough ||
  (rootBounds !== null && intersectionRect.height >= enough * rootBounds.height);

/** High messages grow into view little by little. */
const thresholds = Array.from({ length: 21 }, (_, step) => step / 20).concat(enough);

type View = { readonly root: HTMLElement; readonly top: number; readonly bottom: number };

/** Calls back with the elements that come into view, each once. What floats over the ends hides them. */
export function watchSeen(
  elements: readonly HTMLElement[],
  { root, top, bottom }: View,
  onSeen: (elements: readonly HTMLElement[]) => void,
): () => void {
  if (elements.length === 0) return () => {};
  const observer = new IntersectionObserver(
    (entries) => {
      const seen = entries.filter(isSeen).map(({ target }) => target as HTMLElement);
      for (const element of seen) observer.unobserve(element);
      if (seen.length > 0) onSeen(seen);
    },
    { root, rootMargin: `${-top}px 0px ${-bottom}px 0px`, threshold: thresholds },
  );
  for (const element of elements) observer.observe(element);
  return () => observer.disconnect();
}
