import { isChip, isElement, isLineBreak, isQuote, isText } from "./elements";
import { closestQuote, isAtEndOf, placeCaret, placeCaretAfter } from "./places";

/**
 * The end of a formatted text. Styles can't be switched off, so who moves the caret there and types
 * goes on without them; who has just typed or deleted there is still inside.
 */
export class FormatEdge {
  readonly #region: HTMLElement;
  /** Where typing left the caret. */
  #typedAt: readonly [Node, number] | null = null;
  /** The format that a word being composed leaves when it is finished. */
  #left: Element | null = null;

  constructor(region: HTMLElement) {
    this.#region = region;
  }

  /** The caret is where typing or deleting left it. */
  stay(): void {
    const caret = collapsedCaret();
    this.#typedAt = caret && [caret.node, caret.offset];
  }

  /** Somebody moved the caret: it belongs to no format any more, even when it comes back. */
  leave(): void {
    this.#typedAt = null;
  }

  isWhereTypingEnded(): boolean {
    const caret = collapsedCaret();
    const [node, offset] = this.#typedAt ?? [];
    return caret !== null && caret.node === node && caret.offset === offset;
  }

  /** Puts the text behind the format at whose end the caret stands; false when there is none. */
  typeOutside(text: string): boolean {
    const format = this.#formatToLeave();
    if (format) putAfter(format, text);
    return format !== null;
  }

  /** An input method writes into the tree by itself: its word is moved once it is finished. */
  startComposition(): void {
    this.#left = this.#formatToLeave();
  }

  endComposition(text: string): void {
    const format = this.#left;
    this.#left = null;
    const caret = collapsedCaret();
    if (!format?.isConnected || !caret || text === "" || !isText(caret.node)) return;
    const { node, offset } = caret;
    const start = offset - text.length;
    if (!isAtEndOf(format, node, offset) || node.data.slice(start, offset) !== text) return;
    node.deleteData(start, text.length);
    putAfter(format, text);
  }

  #formatToLeave(): Element | null {
    const caret = collapsedCaret();
    if (!caret || !this.#region.contains(caret.node) || this.isWhereTypingEnded()) return null;
    const block = closestQuote(this.#region, caret.node) ?? this.#region;
    // Between two elements the platform writes into the first one.
    const before = caret.node.childNodes[caret.offset - 1];
    let format = isElement(before) && isFormat(before) ? before : null;
    for (let step: Node | null = caret.node; step && step !== block; step = step.parentNode) {
      if (isElement(step) && isAtEndOf(step, caret.node, caret.offset)) format = step;
    }
    return format;
  }
}

const isFormat = (element: Element) =>
  !isChip(element) && !isLineBreak(element) && !isQuote(element);

function collapsedCaret(): { node: Node; offset: number } | null {
  const selection = document.getSelection();
  return selection?.isCollapsed && selection.anchorNode
    ? { node: selection.anchorNode, offset: selection.anchorOffset }
    : null;
}

function putAfter(format: Element, text: string): void {
  const next = format.nextSibling;
  if (isText(next)) {
    next.insertData(0, text);
    placeCaret(next, text.length);
    return;
  }
  const node = document.createTextNode(text);
  format.after(node);
  placeCaretAfter(node);
}
