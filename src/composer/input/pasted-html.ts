import type { InlineStyle } from "@/text/formatted-text";
import { createFormatElement, createLinkElement, elementStyle, isQuote, isText } from "./elements";
import { sanitizeLinkHref } from "./link-href";

const ignoredTags = new Set(["STYLE", "SCRIPT", "HEAD", "TITLE", "TEMPLATE"]);
const lineTags = new Set(["P", "DIV", "LI", "H1", "H2", "H3", "H4", "H5", "H6", "TR"]);
const cellTags = new Set(["TD", "TH"]);
/** Browsers end what was copied up to the end of a line with such a break, which nobody saw there. */
const copiedEnd = "Apple-interchange-newline";
/** Safari writes the spaces beside formats as such that never break, each in an element like this. */
const copiedSpace = "Apple-converted-space";

/** What the input takes of a page's markup: its formats, its links and its text. */
export function sanitizePastedHtml(html: string): DocumentFragment {
  // A detached document: nothing in it is loaded or run.
  const { body } = new DOMParser().parseFromString(html, "text/html");
  return new PastedText().take(body);
}

/** Walks over the page and writes its text as a reader sees it, not as its source is laid out. */
class PastedText {
  /** The last character written; a line feed at the start. */
  #last = "\n";

  take(body: HTMLElement): DocumentFragment {
    const fragment = document.createDocumentFragment();
    this.#walkInto(fragment, body, false);
    return fragment;
  }

  #walkInto(parent: ParentNode, source: Element, isPreserved: boolean): void {
    for (const node of source.childNodes) {
      if (isText(node)) this.#writeText(parent, node.data, isPreserved);
      // Drawings are elements too, but none of HTML.
      else if (node instanceof HTMLElement) this.#writeElement(parent, node, isPreserved);
    }
  }

  #writeElement(parent: ParentNode, element: HTMLElement, isPreserved: boolean): void {
    const { tagName } = element;
    if (ignoredTags.has(tagName)) return;
    if (tagName === "BR") {
      if (!element.classList.contains(copiedEnd)) this.#write(parent, "\n");
      return;
    }
    if (element.classList.contains(copiedSpace)) {
      this.#write(parent, element.textContent.replaceAll("\u00a0", " "));
      return;
    }
    const isLine = lineTags.has(tagName);
    if (isLine) this.#endLine(parent);
    const format = formatOf(element, parent);
    // A quote begins and ends a line by itself.
    if (isQuote(format)) this.#last = "\n";
    this.#walkInto(format ?? parent, element, preservesSpace(element) ?? isPreserved);
    if (format) this.#writeFormat(parent, format);
    else if (isLine) this.#endLine(parent);
    if (cellTags.has(tagName) && element.nextElementSibling) this.#write(parent, "\t");
  }

  #writeFormat(parent: ParentNode, format: HTMLElement): void {
    dropLastLineFeed(format);
    const text = format.textContent;
    if (text === "") return;
    parent.append(format);
    this.#last = isQuote(format) ? "\n" : text.slice(-1);
  }

  #writeText(parent: ParentNode, text: string, isPreserved: boolean): void {
    if (isPreserved) {
      this.#write(parent, text.replaceAll("\r\n", "\n"));
      return;
    }
    const shown = text.replace(/[ \t\n\r\f]+/g, " ");
    this.#write(parent, /\s$/.test(this.#last) ? shown.replace(/^ /, "") : shown);
  }

  #endLine(parent: ParentNode): void {
    if (this.#last !== "\n") this.#write(parent, "\n");
  }

  #write(parent: ParentNode, text: string): void {
    if (text === "") return;
    parent.append(text);
    this.#last = text.slice(-1);
  }
}

/** The end of a block ends its last line: a line feed there would show as a line of its own. */
function dropLastLineFeed(format: HTMLElement): void {
  let last = format.lastChild;
  while (last && !isText(last)) last = last.lastChild;
  if (last?.data.endsWith("\n")) last.data = last.data.slice(0, -1);
}

/** Whether the element's line feeds and runs of spaces are shown; undefined when it doesn't say. */
function preservesSpace(element: HTMLElement): boolean | undefined {
  const rule = /white-space(?:-collapse)?:\s*([a-z-]+)/.exec(element.getAttribute("style") ?? "");
  if (rule?.[1]) return /^(?:pre|break-spaces)/.test(rule[1]);
  return element.tagName === "PRE" || undefined;
}

const heavy = /font-weight:\s*(?:bold|[6-9]00)/;
const light = /font-weight:\s*(?:normal|[1-5]00)/;

function formatOf(element: HTMLElement, parent: ParentNode): HTMLElement | undefined {
  const style = styleOf(element);
  if (style) {
    const format = createFormatElement(style);
    // Code in a block of code is one format.
    const isNested = parent instanceof Element && parent.closest(format.tagName) !== null;
    return isNested ? undefined : format;
  }
  if (element.tagName !== "A") return undefined;
  const href = sanitizeLinkHref(element.getAttribute("href") ?? element.dataset.url ?? "");
  return href === null ? undefined : createLinkElement(href);
}

function styleOf(element: HTMLElement): InlineStyle | undefined {
  const css = element.getAttribute("style") ?? "";
  const style = element.tagName === "PRE" ? "code" : elementStyle(element);
  if (heavy.test(css)) return "bold";
  // Some editors wrap all that is copied in an element for bold text and take its weight away.
  return style === "bold" && light.test(css) ? undefined : style;
}
