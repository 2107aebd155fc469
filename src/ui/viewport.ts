import { isCoarsePointer } from "./pointer";

/** What the tracker reads of the page; a test passes its own. */
type Page = {
  viewport: Pick<VisualViewport, "width" | "height" | "offsetTop" | "scale" | "addEventListener">;
  root: HTMLElement;
  layoutHeight: () => number;
  scrollToCorner: () => void;
};

/** Smaller differences are browser bars and rounding. */
const leastKeyboardHeight = 80;

/**
 * Follows the on-screen keyboard. Browsers tell of it in two ways: iOS lays it over the page, which
 * `--app-h` and `--kb-h` make up for; Android shrinks the page, and only `data-keyboard` tells.
 */
export function followKeyboard({ viewport, root, layoutHeight, scrollToCorner }: Page): void {
  // As without zoom: two fingers that enlarge the page are no keyboard.
  const size = () => ({
    width: Math.round(viewport.width * viewport.scale),
    height: viewport.height * viewport.scale,
  });
  let { width, height: tallest } = size();

  const update = () => {
    const now = size();
    // Turned or split: the height seen before says nothing about this layout.
    tallest = now.width === width ? Math.max(tallest, now.height) : now.height;
    width = now.width;
    root.toggleAttribute("data-keyboard", tallest - now.height >= leastKeyboardHeight);

    const covered = Math.round(layoutHeight() - now.height - viewport.offsetTop);
    if (covered < leastKeyboardHeight) {
      root.style.removeProperty("--app-h");
      root.style.removeProperty("--kb-h");
      return;
    }
    root.style.setProperty("--app-h", `${Math.round(now.height)}px`);
    root.style.setProperty("--kb-h", `${covered}px`);
    // The browser pushed the page up to show the field; the shorter page shows it anyway.
    scrollToCorner();
  };

  viewport.addEventListener("resize", update);
  viewport.addEventListener("scroll", update);
}

/** Started once; does nothing where no keyboard comes up on the screen. */
export function trackVisualViewport(): void {
  const viewport = window.visualViewport;
  if (!viewport || !isCoarsePointer()) return;
  followKeyboard({
    viewport,
    root: document.documentElement,
    layoutHeight: () => window.innerHeight,
    scrollToCorner: () => window.scrollTo(0, 0),
  });
}
