// @vitest-environment happy-dom
import { cleanup, fireEvent, render } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { Avatar } from "./Avatar";

// The getters mocked on `HTMLImageElement.prototype` would otherwise make pictures of other tests
// look loaded.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/** What stands in the box: the skeleton, the initials or only the picture. */
function shown(container: HTMLElement): string {
  // Asked first, because a skeleton has no text and would pass for a picture below.
  if (container.querySelector("[data-slot=skeleton]")) return "skeleton";
  // The image has an empty `alt` and adds no text, so an empty box counts as the picture.
  return container.textContent || "picture";
}

test("an avatar waits with a skeleton, then shows the picture, or initials without one", () => {
  const { container, rerender } = render(<Avatar url={undefined} title="kira Sato" />);
  expect(shown(container)).toBe("skeleton");
  // Null ends the waiting, where undefined kept it: nothing will come, so "kira Sato" becomes
  // "KS".
  rerender(<Avatar url={null} title="kira Sato" />);
  expect(shown(container)).toBe("KS");
  rerender(<Avatar url="blob:1" title="kira Sato" />);
  expect(shown(container)).toBe("skeleton");
  const picture = container.querySelector("img") as HTMLImageElement;
  fireEvent.load(picture);
  // It fades in over what stood there, not over a hole.
  expect(shown(container)).toBe("skeleton");
  // Loading alone doesn't take the skeleton away; the end of the fade does.
  fireEvent.animationEnd(picture);
  expect(shown(container)).toBe("picture");
  // A new address on the same avatar starts over, and its failure gives the initials although
  // `url` isn't null.
  rerender(<Avatar url="blob:broken" title="kira Sato" />);
  fireEvent.error(picture);
  expect(shown(container)).toBe("KS");
});

test("a picture that was seen before is there at once, wherever it stands next", () => {
  const { container, rerender } = render(<Avatar key="list" url="blob:seen" title="Kira" />);
  fireEvent.load(container.querySelector("img") as HTMLImageElement);
  // Another key makes React mount a new avatar, so no state of the first one can help: what was
  // seen must be remembered outside the component.
  rerender(<Avatar key="message" url="blob:seen" title="Kira" />);
  expect(shown(container)).toBe("picture");
  expect(container.querySelector("img")?.className).not.toMatch(/opacity|animate/);
});

test("a picture that the browser still has shows without a load event", () => {
  vi.spyOn(HTMLImageElement.prototype, "complete", "get").mockReturnValue(true);
  // `complete` is also true for an image that failed; a width above 0 tells that there is a
  // picture.
  vi.spyOn(HTMLImageElement.prototype, "naturalWidth", "get").mockReturnValue(64);
  const { container } = render(<Avatar url="blob:1" title="Kira" />);
  expect(shown(container)).toBe("picture");
});
