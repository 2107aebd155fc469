import { randomUuid } from "@/schema/ids";
import { isElement, isLineBreak, isQuote } from "./elements";
import { sanitizePastedHtml } from "./pasted-html";
import { inputDomToFormattedText } from "./read-tree";

/**
 * Marks what was copied in this page: it is put in again as it was, with its mentions and spoilers,
 * which other programs wouldn't understand.
 */
const ownType = "application/x-ulmera-copy";

let copied: { id: string; content: Node } | null = null;

/** Writes a part of the input to the clipboard. */
export function copyRange(region: HTMLElement, range: Range, clipboard: DataTransfer): void {
  const content = document.createElement("div");
  content.append(range.cloneContents());
  // A part of a bold word is bold as well.
  for (
    let around: Node | null = range.commonAncestorContainer;
    around && around !== region;
    around = around.parentNode
  ) {
    if (!isElement(around)) continue;
    const format = around.cloneNode(false) as HTMLElement;
    format.append(...content.childNodes);
    content.append(format);
  }
  const last = content.lastChild;
  // It only holds the line below a quote open, and would begin another one elsewhere.
  if (isLineBreak(last) && isQuote(last?.previousSibling)) last?.remove();
  copied = { id: randomUuid(), content };
  clipboard.setData("text/plain", inputDomToFormattedText(content).text);
  clipboard.setData("text/html", content.innerHTML);
  clipboard.setData(ownType, copied.id);
}

/** What a paste or a drop brings into the input; null when there is no text in it. */
export function pastedContent(clipboard: DataTransfer): Node | null {
  if (copied && clipboard.getData(ownType) === copied.id) {
    const fragment = document.createDocumentFragment();
    fragment.append(...copied.content.cloneNode(true).childNodes);
    return fragment;
  }
  const html = clipboard.getData("text/html");
  if (html) {
    const fragment = sanitizePastedHtml(html);
    if (fragment.textContent?.trim()) return fragment;
  }
  const text = clipboard.getData("text/plain").replaceAll("\r\n", "\n");
  return text === "" ? null : document.createTextNode(text);
}

/** Files of the clipboard or of a drop, such as a picture copied in another program. */
export const pastedFiles = ({ items }: DataTransfer): File[] =>
  Array.from(items).flatMap((item) => {
    const file = item.kind === "file" ? item.getAsFile() : null;
    return file ? [file] : [];
  });
