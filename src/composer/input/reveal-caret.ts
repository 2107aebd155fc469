import { isElement } from "./elements";
import { selectedRange } from "./places";

/** Scrolls to the caret after changes made by script: the platform follows only its own. */
export function revealCaret(region: HTMLElement): void {
  const range = selectedRange(region);
  if (!range) return;
  const caret = rectOf(range);
  const view = region.getBoundingClientRect();
  if (caret.bottom > view.bottom) region.scrollTop += caret.bottom - view.bottom;
  else if (caret.top < view.top) region.scrollTop -= view.top - caret.top;
}

/** A caret between elements has no rectangle of its own; its neighbour stands on the same line. */
function rectOf(range: Range): DOMRect {
  const [own] = range.getClientRects();
  if (own) return own;
  const { startContainer, startOffset } = range;
  const neighbour = startContainer.childNodes[startOffset] ?? startContainer.lastChild;
  return (isElement(neighbour) ? neighbour : range).getBoundingClientRect();
}
