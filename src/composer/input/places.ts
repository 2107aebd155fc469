import { isChip, isLineBreak, isQuote, isText } from "./elements";

/* Where things stand in the input: ranges, the caret, and places that outlive a copy of the tree. */

export function isInside(region: Node, range: Range | null | undefined): range is Range {
  const around = range?.commonAncestorContainer;
  // In Firefox the caret of a field stands in something that is no node to the page.
  return around instanceof Node && region.contains(around);
}

/** Nothing is written outside of the range. */
export function isAllOf(region: Node, range: Range): boolean {
  const outside = document.createRange();
  outside.setStart(region, 0);
  outside.setEnd(range.startContainer, range.startOffset);
  if (!isBlank(outside, 0)) return false;
  outside.selectNodeContents(region);
  outside.setStart(range.endContainer, range.endOffset);
  // The last line may be held open by a line break.
  return isBlank(outside, 1);
}

const isBlank = (range: Range, lineBreaks: number): boolean =>
  range.toString() === "" && range.cloneContents().querySelectorAll("br").length <= lineBreaks;

/** The selection when it lies inside the region. */
export function selectedRange(region: Node): Range | null {
  const selection = document.getSelection();
  const range = selection && selection.rangeCount > 0 ? selection.getRangeAt(0) : null;
  return isInside(region, range) ? range : null;
}

export function select(range: Range): void {
  const selection = document.getSelection();
  selection?.removeAllRanges();
  selection?.addRange(range);
}

export function placeCaret(node: Node, offset: number): Range {
  const range = document.createRange();
  range.setStart(node, offset);
  select(range);
  return range;
}

export function placeCaretBefore(node: Node): Range {
  const range = document.createRange();
  range.setStartBefore(node);
  select(range);
  return range;
}

export function placeCaretAfter(node: Node): Range {
  if (isText(node)) return placeCaret(node, node.length);
  const range = document.createRange();
  range.setStartAfter(node);
  select(range);
  return range;
}

/** At the end of what is written; a line break that only holds the last line open stays behind. */
export function placeCaretAtEnd(region: HTMLElement): void {
  let last: Node = region;
  while (last.lastChild && !isChip(last.lastChild)) last = last.lastChild;
  if (isText(last)) placeCaret(last, last.length);
  else if (isLineBreak(last)) placeCaretBefore(last);
  else placeCaret(last, last.childNodes.length);
}

export const indexOf = (node: Node): number =>
  node.parentNode ? [...node.parentNode.childNodes].indexOf(node as ChildNode) : 0;

/** A place as the way down to it, for a tree that is copied and put back. */
export type Path = readonly number[];

export function pathOf(region: Node, node: Node, offset: number): Path {
  const path = [offset];
  for (let step = node; step !== region && step.parentNode; step = step.parentNode) {
    path.unshift(indexOf(step));
  }
  return path;
}

/** The place in the tree as it is now; as near as it still goes. */
export function placeAt(region: Node, path: Path): [node: Node, offset: number] {
  let node = region;
  for (const index of path.slice(0, -1)) node = node.childNodes[index] ?? node;
  const length = isText(node) ? node.length : node.childNodes.length;
  return [node, Math.min(path.at(-1) ?? 0, length)];
}

/** The place under the pointer; null outside of the region. It moves along with what stands there. */
export function placeAtPoint(region: Node, x: number, y: number): Range | null {
  // Safari knows only the older way.
  const position = document.caretPositionFromPoint?.(x, y);
  const place = position ? document.createRange() : document.caretRangeFromPoint(x, y);
  if (position) place?.setStart(position.offsetNode, position.offset);
  if (!isInside(region, place)) return null;
  for (let step: Node | null = place.startContainer; step && step !== region; ) {
    if (isChip(step)) place.setStartAfter(step);
    step = step.parentNode;
  }
  place.collapse(true);
  return place;
}

export function closestQuote(region: Node, node: Node | null): HTMLElement | null {
  for (let step = node; step && step !== region; step = step.parentNode) {
    if (isQuote(step)) return step as HTMLElement;
  }
  return null;
}
