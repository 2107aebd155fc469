import { isElement } from "./elements";
import { selectedRange } from "./places";

/** The room above the first line and below the last one. */
const margin = 10;

/** Scrolls to the caret after changes made by script: the platform follows only its own. */
export function revealCaret(region: HTMLElement): void {
  const range = selectedRange(region);
  if (!range) return;
  const caret = rectOf(range);
  const view = region.getBoundingClientRect();
  const [below, above] = [caret.bottom + margin - view.bottom, view.top - caret.top + margin];
  if (below > 0) region.scrollTop += below;
  else if (above > 0) region.scrollTop -= above;
}

/** A caret between elements has no rectangle of its own; its neighbour stands on the same line. */
function rectOf(range: Range): DOMRect {
  const [own] = range.getClientRects();
  if (own) return own;
  const { startContainer, startOffset } = range;
  const neighbour = startContainer.childNodes[startOffset] ?? startContainer.lastChild;
  return (isElement(neighbour) ? neighbour : range).getBoundingClientRect();
}
