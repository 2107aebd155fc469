import { isElement, isLineBreak, isQuote, isText } from "./elements";
import { select } from "./places";

/** Puts an element around a part of the text and selects that part. */
export function wrapInFormat(region: HTMLElement, range: Range, format: HTMLElement): void {
  wrap(region, range, format);
  if (isQuote(format)) dropLineFeedAfter(format);
  const content = document.createRange();
  content.selectNodeContents(format);
  select(content);
}

/** Links don't stand in one another: the new one takes the place of those in its text. */
export function wrapInLink(region: HTMLElement, range: Range, link: HTMLElement): void {
  wrap(region, range, link);
  for (const inner of link.querySelectorAll("a")) inner.replaceWith(...inner.childNodes);
  const outer = link.parentElement?.closest("a");
  if (outer && region.contains(outer) && outer.textContent === link.textContent) {
    outer.replaceWith(...outer.childNodes);
  }
}

function wrap(region: HTMLElement, range: Range, element: HTMLElement): void {
  // Elements that the range cuts through go on on both sides of it.
  element.append(range.extractContents());
  range.insertNode(element);
  dropEmptyElements(region);
}

/** What was taken out of an element may leave nothing in it. */
function dropEmptyElements(region: HTMLElement): void {
  for (const element of [...region.querySelectorAll("*")].reverse()) {
    if (!isLineBreak(element) && element.textContent === "" && !element.querySelector("br")) {
      element.remove();
    }
  }
}

/** The end of a quote ends its line: a line feed there would show as an empty one. */
function dropLineFeedAfter(quote: HTMLElement): void {
  let next = quote.nextSibling;
  while (isText(next) && next.data === "") next = next.nextSibling;
  if (isText(next) && next.data.startsWith("\n")) next.deleteData(0, 1);
  else if (isElement(next) && isLineBreak(next) && next.nextSibling) next.remove();
}
