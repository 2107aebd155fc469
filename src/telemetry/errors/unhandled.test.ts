// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { watchUnhandled } from "./unhandled";

test("one watcher catches what nobody else does, and lets the next one follow", () => {
  const caught = vi.fn();
  const stop = watchUnhandled(caught);
  // The first watcher has left its mark on the window, so a second one would report each error
  // twice.
  expect(watchUnhandled(caught)).toBeNull();
  const error = new Error("loose");
  const at = { filename: "app.js", lineno: 3, colno: 4 };
  window.dispatchEvent(new ErrorEvent("error", { error, message: "loose", ...at }));
  expect(caught).toHaveBeenCalledWith(error, "window.error", { url: "app.js", line: 3, column: 4 });
  // The event bubbles up to the window, but its target is the picture, so the count stays at one.
  const picture = document.body.appendChild(document.createElement("img"));
  picture.dispatchEvent(new Event("error", { bubbles: true }));
  expect(caught).toHaveBeenCalledTimes(1);
  stop?.();
  // Stopping took the mark away, which frees the place.
  expect(watchUnhandled(caught)).not.toBeNull();
});
