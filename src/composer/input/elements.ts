import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import type { InlineStyle } from "@/text/formatted-text";

/**
 * The elements that the input consists of. They are the model of what the user wrote: a style is an
 * element around its text, a mention a chip that can only be deleted whole.
 */

/** A mention as the user chooses it. */
export type MentionInsert = {
  kind: "mention" | "mentionName" | "roleMention";
  /** What the chip shows. */
  text: string;
  userId?: string;
  roleId?: string;
  /** The colour of a role, "#rrggbb". */
  color?: string;
};

type Tag = { name: string; mark?: string };

const tags: Record<InlineStyle, Tag> = {
  bold: { name: "strong" },
  italic: { name: "em" },
  underline: { name: "u" },
  strike: { name: "s" },
  code: { name: "code" },
  spoiler: { name: "span", mark: "data-spoiler" },
  blockquote: { name: "blockquote", mark: "data-quote" },
};

export function createFormatElement(style: InlineStyle): HTMLElement {
  const { name, mark } = tags[style];
  const element = document.createElement(name);
  if (mark) element.setAttribute(mark, "");
  return element;
}

/** Without a navigable address: a click in the input only places the caret. */
export function createLinkElement(url: string): HTMLElement {
  const element = document.createElement("a");
  element.dataset.url = url;
  return element;
}

export function createMentionChip({ kind, text, userId, roleId, color }: MentionInsert) {
  const chip = document.createElement("span");
  chip.dataset.mention = kind;
  if (userId) chip.dataset.uid = userId;
  if (roleId) chip.dataset.rid = roleId;
  chip.contentEditable = "false";
  chip.textContent = text;
  if (color) {
    chip.className = "ink";
    chip.style.setProperty("--c", color);
    chip.style.backgroundColor = `${color}1f`;
  }
  return chip;
}

const stylesByTag: Partial<Record<string, InlineStyle>> = {
  STRONG: "bold",
  B: "bold",
  EM: "italic",
  I: "italic",
  U: "underline",
  INS: "underline",
  S: "strike",
  STRIKE: "strike",
  DEL: "strike",
  CODE: "code",
};

export function elementStyle(element: Element): InlineStyle | undefined {
  const style = stylesByTag[element.tagName];
  if (style) return style;
  if (element.hasAttribute("data-spoiler")) return "spoiler";
  return isQuote(element) ? "blockquote" : undefined;
}

export const entityStyle = (kind: MessageEntity["kind"]["case"]): InlineStyle | undefined =>
  kind !== undefined && kind in tags ? (kind as InlineStyle) : undefined;

export const isElement = (node: Node | null | undefined): node is HTMLElement =>
  node?.nodeType === Node.ELEMENT_NODE;

export const isText = (node: Node | null | undefined): node is Text =>
  node?.nodeType === Node.TEXT_NODE;

export const isQuote = (node: Node | null | undefined): boolean =>
  isElement(node) && (node.tagName === "BLOCKQUOTE" || node.hasAttribute("data-quote"));

export const isChip = (node: Node | null | undefined): boolean =>
  isElement(node) && node.hasAttribute("data-mention");

export const isLineBreak = (node: Node | null | undefined): boolean =>
  isElement(node) && node.tagName === "BR";
