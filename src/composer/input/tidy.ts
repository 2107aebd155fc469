import { isElement, isLineBreak, isQuote, isText } from "./elements";
import { selectedRange } from "./places";
import { inputDomToFormattedText } from "./read-tree";

/** Elements that the platform puts in while it deletes or joins lines; ours are all others. */
const foreign = [
  "div",
  "p",
  "font",
  "span:not([data-spoiler], [data-mention])",
  "a:not([data-url])",
].join();

const restyled = "[style]:not([data-mention])";

/**
 * Keeps the tree to the elements that the input knows, and every line reachable: a line that ends
 * with a line feed, and the one under a quote, need a line break behind them to be shown.
 */
export function tidy(region: HTMLElement): void {
  const isWordless = region.firstElementChild !== null && region.textContent === "";
  if (isWordless && inputDomToFormattedText(region).text === "") {
    // Else the next words would stand in the quote or the format of those that were deleted.
    region.replaceChildren();
    return;
  }
  const strangers = region.querySelectorAll(foreign);
  if (strangers.length > 0) {
    keepSelection(region, () => {
      for (const element of strangers) element.replaceWith(...element.childNodes);
    });
  }
  for (const element of region.querySelectorAll(restyled)) element.removeAttribute("style");
  region.normalize();
  addLastLine(region);
}

function addLastLine(block: HTMLElement): void {
  let last: Node | null = block.lastChild;
  while (isText(last) && last.data === "") last = last.previousSibling;
  if (isQuote(last)) {
    block.append(document.createElement("br"));
    return;
  }
  while (isElement(last) && last.lastChild) last = last.lastChild;
  if (!isText(last) || !last.data.endsWith("\n")) return;
  const lineBreak = document.createElement("br");
  // Firefox holds a last line that was emptied open with a line feed, which would count as one more line.
  if (last.data === "\n" && isLineBreak(last.previousSibling)) last.replaceWith(lineBreak);
  else block.append(lineBreak);
}

/** Runs work that moves text nodes without changing them; moved nodes lose the selection. */
function keepSelection(region: HTMLElement, work: () => void): void {
  const selection = selectedRange(region) && document.getSelection();
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection ?? {};
  work();
  if (!anchorNode?.isConnected || !focusNode?.isConnected) return;
  selection?.setBaseAndExtent(anchorNode, anchorOffset ?? 0, focusNode, focusOffset ?? 0);
}
