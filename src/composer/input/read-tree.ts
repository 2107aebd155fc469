import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import {
  mentionEntity,
  mentionNameEntity,
  plainEntity,
  roleMentionEntity,
  type TextWithEntities,
  textUrlEntity,
} from "@/text/formatted-text";
import { elementStyle, isChip, isElement, isLineBreak, isQuote, isText } from "./elements";

/**
 * What the user wrote, read back from the input's tree. Entities come inner before outer. Elements
 * that are not ours, which the platform may put in, count for their text alone.
 */
export function inputDomToFormattedText(region: Node): TextWithEntities {
  const entities: MessageEntity[] = [];
  let text = "";

  const read = (node: Node): void => {
    if (isText(node)) {
      text += node.data;
      return;
    }
    if (!isElement(node)) return;
    const offset = text.length;
    if (isChip(node)) {
      text += node.textContent;
      if (text.length > offset) entities.push(mentionOf(node, offset, text.length - offset));
      return;
    }
    if (isLineBreak(node)) {
      if (!isFiller(node, region)) text += "\n";
      return;
    }
    for (const child of node.childNodes) read(child);
    const length = text.length - offset;
    if (length === 0) return;
    const url = node.dataset.url;
    const style = elementStyle(node);
    if (url && node.tagName === "A") entities.push(textUrlEntity(url, offset, length));
    else if (style) entities.push(plainEntity(style, offset, length));
  };

  for (const child of region.childNodes) read(child);
  return { text, entities };
}

function mentionOf({ dataset }: HTMLElement, offset: number, length: number): MessageEntity {
  const { mention, uid, rid } = dataset;
  if (mention === "mentionName" && uid) return mentionNameEntity(uid, offset, length);
  if (mention === "roleMention" && rid) return roleMentionEntity(rid, offset, length);
  return mentionEntity(offset, length);
}

/**
 * A line break with nothing after it in its block gives the last line its height and begins no new
 * one. The platform leaves it there, and in an input from which everything was deleted.
 */
export function isFiller(lineBreak: Node, region: Node): boolean {
  for (let node = lineBreak; node !== region && !isQuote(node); ) {
    for (let next = node.nextSibling; next; next = next.nextSibling) {
      if (!isText(next) || next.data !== "") return false;
    }
    if (!node.parentNode) return true;
    node = node.parentNode;
  }
  return true;
}
