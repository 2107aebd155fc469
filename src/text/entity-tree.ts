import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";

/** An entity with those inside it. `end` is where it stops being drawn. */
export type EntityNode = { entity: MessageEntity; end: number; nested: EntityNode[] };

/**
 * Turns valid entities in canonical order into trees: one that starts inside another belongs to it,
 * and is drawn no further than that one's end.
 */
export function nestEntities(entities: readonly MessageEntity[]): EntityNode[] {
  const roots: EntityNode[] = [];
  // The nodes that may still take others in, each inside the one before.
  const open: EntityNode[] = [];
  for (const entity of entities) {
    while ((open.at(-1)?.end ?? Number.POSITIVE_INFINITY) <= entity.offset) open.pop();
    const parent = open.at(-1);
    const end = Math.min(entity.offset + entity.length, parent?.end ?? Number.POSITIVE_INFINITY);
    const node = { entity, end, nested: [] };
    (parent?.nested ?? roots).push(node);
    open.push(node);
  }
  return roots;
}

/**
 * The part of a text from `start` to `end` in reading order: plain stretches and the nodes among
 * them. Whoever draws each piece, and the pieces inside its nodes, shows every character once.
 */
export function* piecesOf(
  text: string,
  nodes: readonly EntityNode[],
  start = 0,
  end = text.length,
): Generator<string | EntityNode> {
  let shown = start;
  for (const node of nodes) {
    if (node.entity.offset > shown) yield text.slice(shown, node.entity.offset);
    yield node;
    shown = node.end;
  }
  if (end > shown) yield text.slice(shown, end);
}
