/*
 * Turns a thrown value of any type into a tree of plain nodes: type, message and stack as text,
 * with the cause and the listed errors as nodes below. `exceptionReader` checks the limits once
 * and gives back a reader. Each call of that reader starts its own node count and its own set of
 * objects on the current path, which `readNode` and `readInner` share as they call each other.
 * What can't be read leaves a mark in `incomplete`, while the texts and inner errors read so far
 * stay.
 */
import type { ExceptionData, ExceptionNode, Mechanism } from "./records";

export type ExceptionLimits = { readonly maxDepth?: number; readonly maxNodes?: number };
export type ReadException = (
  value: unknown,
  mechanism: Mechanism,
  handled?: boolean,
) => ExceptionData;

type Draft = { -readonly [Key in keyof ExceptionNode]: ExceptionNode[Key] };

const isLimit = (limit: number) => Number.isSafeInteger(limit) && limit >= 1 && limit <= 256;

/** Reads whatever was thrown, as far as the limits go. Never fails, whatever that does when read. */
export function exceptionReader({
  maxDepth = 8,
  maxNodes = 32,
}: ExceptionLimits = {}): ReadException {
  if (!isLimit(maxDepth) || !isLimit(maxNodes)) throw new TypeError("invalid_exception_limits");

  return (value, mechanism, handled) => {
    let nodes = 0;
    const path = new Set<unknown>();

    const readNode = (thrown: unknown, level: number): ExceptionNode => {
      // Levels count from 0, so a `maxDepth` of 8 lets nine nodes stand in one chain of causes.
      if (level > maxDepth || nodes >= maxNodes) return { incomplete: "limit" };
      nodes++;
      if ((typeof thrown !== "object" || thrown === null) && typeof thrown !== "function") {
        return { message: String(thrown) };
      }
      if (path.has(thrown)) return { incomplete: "cycle" };
      path.add(thrown);
      const node: Draft = {};
      readText(thrown, "name", node, "type");
      readText(thrown, "message", node, "message");
      readText(thrown, "stack", node, "stacktrace");
      for (const key of ["cause", "errors"] as const) {
        try {
          readInner(thrown, key, node, level);
        } catch {
          node.incomplete = "unreadable";
        }
      }
      // The set holds just the ancestors, so an error that stands in two branches is read twice
      // and is no cycle.
      path.delete(thrown);
      return node;
    };

    /** These two may hold errors themselves. Only what belongs to this one, and no getters. */
    const readInner = (thrown: object, key: "cause" | "errors", node: Draft, level: number) => {
      const property = Object.getOwnPropertyDescriptor(thrown, key);
      if (!property) return;
      if (!("value" in property)) node.incomplete = "unreadable";
      else if (key === "cause") node.cause = readNode(property.value, level + 1);
      else if (Array.isArray(property.value)) {
        const errors: ExceptionNode[] = [];
        // Attached before it fills, so the entries already read stay when a later one throws.
        node.errors = errors;
        for (let index = 0; index < property.value.length; index++) {
          // Checked here as well as in `readNode`, so a long list ends with one mark instead of a
          // marker node for each entry left.
          if (nodes >= maxNodes || level >= maxDepth) {
            node.incomplete = "limit";
            return;
          }
          const slot = Object.getOwnPropertyDescriptor(property.value, index);
          errors.push(
            slot && "value" in slot
              ? readNode(slot.value, level + 1)
              : { incomplete: "unreadable" },
          );
        }
      }
    };

    return {
      ...readNode(value, 0),
      mechanism,
      ...(handled !== undefined && { handled }),
    };
  };
}

function readText(
  thrown: object,
  key: string,
  node: Draft,
  member: "type" | "message" | "stacktrace",
): void {
  try {
    const text: unknown = Reflect.get(thrown, key);
    if (typeof text === "string") node[member] = text;
  } catch {
    node.incomplete = "unreadable";
  }
}
