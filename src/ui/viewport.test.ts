// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { followKeyboard } from "./viewport";

/**
 * The one document is shared by all tests, so its marks are wiped before each.
 */
const root = document.documentElement;
const scrollToCorner = vi.fn();

/** A page on a phone of 390 × 800; returns how the browser tells of a change. */
function phone() {
  // A real `EventTarget`, so the listeners that `followKeyboard` adds hear the events dispatched
  // below.
  const viewport = Object.assign(new EventTarget(), {
    width: 390,
    height: 800,
    offsetTop: 0,
    scale: 1,
  });
  let layoutHeight = 800;
  followKeyboard({ viewport, root, layoutHeight: () => layoutHeight, scrollToCorner });
  return (change: Partial<typeof viewport> & { layoutHeight?: number }) => {
    // Changes add up: what a call leaves out keeps its value from the call before.
    layoutHeight = change.layoutHeight ?? layoutHeight;
    Object.assign(viewport, change);
    viewport.dispatchEvent(new Event("resize"));
    const { style } = root;
    return [
      root.hasAttribute("data-keyboard"),
      style.getPropertyValue("--app-h"),
      style.getPropertyValue("--kb-h"),
    ];
  };
}

const none = [false, "", ""];

beforeEach(() => {
  root.removeAttribute("style");
  root.removeAttribute("data-keyboard");
  scrollToCorner.mockClear();
});

// Of 800 px, 721 leaves 79 covered, one too few; 720 leaves exactly 80, which counts.
test("a keyboard over the page counts from 80 px on", () => {
  const change = phone();
  expect(change({ height: 721 })).toEqual(none);
  expect(change({ height: 720 })).toEqual([true, "720px", "80px"]);
  expect(scrollToCorner).toHaveBeenCalledOnce();
  expect(change({ height: 800 })).toEqual(none);
});

// The view is 300 px shorter than the tallest seen, so the mark is set; the layout shrank along
// with it, so 500 - 500 = 0 px are covered and no heights are written.
test("a keyboard that shrinks the page sets only the mark", () => {
  const change = phone();
  expect(change({ height: 500, layoutHeight: 500 })).toEqual([true, "", ""]);
});

// The new width drops the remembered 800. Zoomed, 400 × 2 and 195 × 2 give the same 800 by 390 as
// before, so nothing seems to have shrunk.
test("turning the phone and enlarging the page are no keyboard", () => {
  const change = phone();
  expect(change({ width: 800, height: 390, layoutHeight: 390 })).toEqual(none);
  expect(change({ width: 400, height: 195, scale: 2, offsetTop: 60 })).toEqual(none);
});
