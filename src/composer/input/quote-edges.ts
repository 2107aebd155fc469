import { isLineBreak, isText } from "./elements";
import { closestQuote, placeCaret, placeCaretBefore, selectedRange } from "./places";
import { isFiller } from "./read-tree";

/** Begins a new line at the caret; an empty last line of a quote leads out of the quote. */
export function breakLine(region: HTMLElement): void {
  const range = selectedRange(region);
  if (!range) return;
  range.deleteContents();
  const lineBreak = document.createElement("br");
  const quote = closestQuote(region, range.startContainer);
  if (quote && isOnEmptyLastLine(quote, range)) {
    quote.lastChild?.remove();
    quote.lastChild?.remove();
    if (!isLineBreak(quote.nextSibling)) quote.after(lineBreak);
    placeCaretBefore(quote.nextSibling as Node);
    return;
  }
  range.insertNode(lineBreak);
  // The new line is only there when something stands on it.
  if (isFiller(lineBreak, region)) lineBreak.after(document.createElement("br"));
  const next = lineBreak.nextSibling;
  if (isText(next)) placeCaret(next, 0);
  else if (next) placeCaretBefore(next);
}

function isOnEmptyLastLine(quote: HTMLElement, caret: Range): boolean {
  const [feed, filler] = [...quote.childNodes].slice(-2);
  if (!isLineBreak(feed) || !isLineBreak(filler)) return false;
  return caret.comparePoint(quote, quote.childNodes.length - 1) === 0;
}

/** Deleting back from the start of a quote makes its text plain; false anywhere else. */
export function unquoteAtStart(region: HTMLElement): boolean {
  const caret = selectedRange(region);
  const quote = caret?.collapsed && closestQuote(region, caret.startContainer);
  if (!quote) return false;
  const before = document.createRange();
  before.setStart(quote, 0);
  before.setEnd(caret.startContainer, caret.startOffset);
  if (before.toString() !== "" || before.cloneContents().querySelector("br")) return false;
  // The quote stood on lines of its own: its text stays there.
  const { previousSibling: previous, nextSibling: next } = quote;
  const endsLine = isLineBreak(previous) || (isText(previous) && previous.data.endsWith("\n"));
  if (previous && !endsLine) quote.before(document.createElement("br"));
  if (next) quote.after(document.createElement("br"));
  const first = quote.firstChild ?? quote.nextSibling;
  quote.replaceWith(...quote.childNodes);
  if (isText(first)) placeCaret(first, 0);
  else if (first) placeCaretBefore(first);
  return true;
}
