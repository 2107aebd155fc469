import { isChip, isElement, isLineBreak, isQuote, isText } from "./elements";
import { indexOf, placeCaretAfter, selectedRange } from "./places";

/**
 * The edges of a formatted text. Styles can't be switched off, so who moves the caret there and
 * types goes on without them; who has just typed or deleted there is still inside.
 */
export class FormatEdge {
  readonly #region: HTMLElement;
  /** Where typing left the caret. */
  #typedAt: readonly [Node, number] | null = null;
  /** Where a word that is being composed belongs when it is finished. */
  #composedFor: Range | null = null;

  constructor(region: HTMLElement) {
    this.#region = region;
  }

  /** The caret is where typing or deleting left it. */
  stay(): void {
    const caret = this.#caret();
    this.#typedAt = caret && [caret.node, caret.offset];
  }

  /** Somebody moved the caret: it belongs to no format any more, even when it comes back. */
  leave(): void {
    this.#typedAt = null;
  }

  isWhereTypingEnded(): boolean {
    const caret = this.#caret();
    const [node, offset] = this.#typedAt ?? [];
    return caret !== null && caret.node === node && caret.offset === offset;
  }

  /** The place beside the formats at whose edge the caret stands; null when it isn't at one. */
  outside(): Range | null {
    const caret = this.#caret();
    if (!caret || this.isWhereTypingEnded()) return null;
    let { node, offset } = caret;
    // Between two elements the platform writes into the first one.
    let isLeft = isFormat(node.childNodes[offset - 1]);
    while (node !== this.#region && !isQuote(node) && node.parentNode) {
      const length = isText(node) ? node.length : node.childNodes.length;
      if (offset > 0 && offset < length) break;
      isLeft ||= isFormat(node);
      offset = indexOf(node) + (offset > 0 ? 1 : 0);
      node = node.parentNode;
    }
    if (!isLeft) return null;
    const place = document.createRange();
    place.setStart(node, offset);
    return place;
  }

  /** Writes beside the formats at whose edge the caret stands; false when it isn't at one. */
  typeOutside(text: string): boolean {
    const place = this.outside();
    if (place) write(text, place);
    return place !== null;
  }

  /** An input method writes into the tree by itself: its word is moved once it is finished. */
  startComposition(): void {
    this.#composedFor = this.outside();
  }

  endComposition(text: string): void {
    const place = this.#composedFor;
    this.#composedFor = null;
    const caret = this.#caret();
    if (!place || !this.#region.contains(place.startContainer)) return;
    if (!caret || text === "" || !isText(caret.node)) return;
    const start = caret.offset - text.length;
    if (caret.node.data.slice(Math.max(0, start), caret.offset) !== text) return;
    caret.node.deleteData(start, text.length);
    write(text, place);
  }

  #caret(): { node: Node; offset: number } | null {
    const range = selectedRange(this.#region);
    return range?.collapsed ? { node: range.startContainer, offset: range.startOffset } : null;
  }
}

const isFormat = (node: Node | undefined) =>
  isElement(node) && !isChip(node) && !isLineBreak(node) && !isQuote(node);

function write(text: string, place: Range): void {
  const node = document.createTextNode(text);
  place.insertNode(node);
  placeCaretAfter(node);
}
