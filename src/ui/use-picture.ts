import { useLayoutEffect, useRef, useState } from "react";
import { cn } from "./cn";

/**
 * - `coming`: nothing of it is seen yet
 * - `fading`: it has come while somebody was looking, and appears over what stood in its place
 * - `there`: nothing but the picture is seen
 * - `broken`: it can't be shown
 */
type PictureState = "coming" | "fading" | "there" | "broken";

/**
 * What the page has shown already is there at once, wherever it stands next. The browser loads a
 * picture anew that nobody holds any more, so the last ones are held here.
 */
const shown = new Map<string, HTMLImageElement>();
const mostHeld = 200;

function hold(url: string): void {
  const image = shown.get(url) ?? new Image();
  if (!image.src) image.src = url;
  // The one that was shown last is the last to go.
  shown.delete(url);
  shown.set(url, image);
  const [oldest] = shown.keys();
  if (shown.size > mostHeld && oldest !== undefined) shown.delete(oldest);
}

/**
 * Shows a picture: `image` is for its `img`, which fills a box. Only one that comes late fades in.
 * `standIn` is for the miniature below it, which would be seen through its transparent parts.
 */
export function usePicture(url: string | null | undefined, isOwn = false) {
  const ref = useRef<HTMLImageElement>(null);
  const [last, setLast] = useState<{ url: string; state: PictureState } | null>(null);
  const isKnown = url ? isOwn || shown.has(url) : false;
  const state = last && last.url === url ? last.state : isKnown ? "there" : "coming";
  const change = (next: PictureState) => url && setLast({ url, state: next });

  // The browser may have it already; its load event is over then.
  useLayoutEffect(() => {
    if (!url || !ref.current?.complete || ref.current.naturalWidth === 0) return;
    hold(url);
    setLast((now) => (now?.url === url ? now : { url, state: "there" }));
  }, [url]);

  const image = {
    ref,
    // Beside the rest of the page, and not a moment later.
    decoding: state === "there" ? "sync" : "async",
    onLoad: () => {
      if (url) hold(url);
      if (state === "coming") change("fading");
    },
    onError: () => change("broken"),
    onAnimationEnd: () => change("there"),
    className: pictureClasses[state],
  } as const;
  const standIn = {
    className: cn("size-full object-cover transition-opacity", state === "there" && "opacity-0"),
  };
  return { state, image, standIn };
}

const fillsBox = "absolute inset-0 size-full object-cover";

const pictureClasses: Record<PictureState, string> = {
  coming: `${fillsBox} opacity-0`,
  fading: `${fillsBox} animate-[appear_200ms]`,
  there: fillsBox,
  broken: `${fillsBox} opacity-0`,
};
