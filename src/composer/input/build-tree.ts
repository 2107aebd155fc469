import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import { uuidToString } from "@/schema/ids";
import { type EntityNode, nestEntities, piecesOf } from "@/text/entity-tree";
import { inCanonicalOrder, validEntities } from "@/text/formatted-text";
import { typedCodeBlock } from "@/text/inline-markup";
import { createFormatElement, createLinkElement, createMentionChip, entityStyle } from "./elements";

/** The nodes that show a formatted text in the input. */
export function entitiesToInputDom(text: string, entities: readonly MessageEntity[]): Node[] {
  const roots = nestEntities(inCanonicalOrder(validEntities(entities, text)));
  return nodesOf(text, roots, 0, text.length);
}

const nodesOf = (text: string, nodes: readonly EntityNode[], start: number, end: number): Node[] =>
  [...piecesOf(text, nodes, start, end)].flatMap((piece) =>
    typeof piece === "string" ? document.createTextNode(piece) : nodeOf(text, piece),
  );

function nodeOf(text: string, { entity, end, nested }: EntityNode): Node | Node[] {
  const { offset, kind } = entity;
  const covered = text.slice(offset, end);
  switch (kind.case) {
    case "mention":
      return createMentionChip({ kind: "mention", text: covered });
    case "mentionName": {
      const userId = uuidToString(kind.value.userId) ?? undefined;
      return createMentionChip({ kind: "mentionName", text: covered, userId });
    }
    case "roleMention": {
      const roleId = uuidToString(kind.value.roleId) ?? undefined;
      return createMentionChip({ kind: "roleMention", text: covered, roleId });
    }
    // As it is typed: sending turns it back into the same block.
    case "pre":
      return document.createTextNode(typedCodeBlock(kind.value.language, covered));
  }
  const children = nodesOf(text, nested, offset, end);
  const style = entityStyle(kind.case);
  // What has no element of its own, such as a hashtag, is found again when the text is sent.
  const element =
    kind.case === "textUrl"
      ? createLinkElement(kind.value.url)
      : style && createFormatElement(style);
  if (!element) return children;
  element.append(...children);
  return element;
}
