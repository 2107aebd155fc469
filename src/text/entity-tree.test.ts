/*
 * Checks that nesting entities and walking the pieces shows the whole text once, whatever way the
 * entities overlap.
 */
import { expect, test } from "vitest";
import { type EntityNode, nestEntities, piecesOf } from "./entity-tree";
import { inCanonicalOrder, plainEntity } from "./formatted-text";

/**
 * Writes the tree as tags. Each nested call gets the node's own offset and its cut `end`; with the
 * defaults it would draw the whole text again inside every node.
 */
function drawn(text: string, nodes: readonly EntityNode[], start?: number, end?: number): string {
  return Array.from(piecesOf(text, nodes, start, end), (piece) =>
    typeof piece === "string"
      ? piece
      : `<${piece.entity.kind.case}>${drawn(text, piece.nested, piece.entity.offset, piece.end)}</>`,
  ).join("");
}

test.each([
  [
    "nested",
    [
      ["code", 3, 1],
      ["italic", 2, 3],
      ["bold", 0, 10],
    ],
    "<bold>01<italic>2<code>3</>4</>56789</>ab",
  ],
  [
    "side by side",
    [
      ["bold", 1, 2],
      ["italic", 3, 2],
    ],
    "0<bold>12</><italic>34</>56789ab",
  ],
  [
    "over the same text",
    [
      ["bold", 0, 12],
      ["italic", 0, 12],
    ],
    "<bold><italic>0123456789ab</></>",
  ],
  [
    "crossing",
    [
      ["bold", 0, 5],
      ["italic", 3, 5],
      ["code", 6, 1],
    ],
    "<bold>012<italic>34</></>5<code>6</>789ab",
  ],
] as const)("every character is drawn once: %s", (_, entities, expected) => {
  // `nestEntities` relies on this order, and the "nested" case lists its innermost entity first.
  // In "crossing", italic covers 3 to 8 but starts inside bold, so it ends with it at 5, and code
  // at 6 becomes a root.
  const sorted = inCanonicalOrder(
    entities.map(([kind, offset, length]) => plainEntity(kind, offset, length)),
  );
  expect(drawn("0123456789ab", nestEntities(sorted))).toBe(expected);
});

test("a text buried in entities doesn't hang its reader", () => {
  // Equal entities each go inside the one before, so a single root heads a chain 20,000 deep.
  const buried = Array.from({ length: 20_000 }, () => plainEntity("bold", 0, 1));
  expect(nestEntities(buried)).toHaveLength(1);
});
