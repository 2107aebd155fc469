/**
 * How one version of an immutable value becomes the next, without the parts that stay: rows of the
 * world can be large, and mostly little of them changes.
 */
export type Change =
  | { kind: "value"; value: unknown }
  /** Of an object, a map, or a list that stays as long as it is. */
  | { kind: "members"; changed: [key: unknown, Change][]; gone: unknown[] }
  /** Of a list: items in place of others. */
  | { kind: "splice"; start: number; removed: number; added: unknown[] };

type Members = Map<unknown, unknown> | Record<string, unknown> | unknown[];

/** Null when both say the same. Identical parts are never looked into. */
export function changeOf(before: unknown, after: unknown): Change | null {
  if (Object.is(before, after)) return null;
  const kind = kindOf(after);
  if (kind !== null && kind === kindOf(before)) {
    if (kind === "bytes") {
      if (isSameBytes(before as Uint8Array, after as Uint8Array)) return null;
    } else if (kind === "list" && (before as []).length !== (after as []).length) {
      return spliceOf(before as unknown[], after as unknown[]);
    } else return changeOfMembers(before as Members, after as Members);
  }
  return { kind: "value", value: after };
}

/** The next version; parts that stay are those of the one before. */
export function applyChange(before: unknown, change: Change): unknown {
  if (change.kind === "value") return change.value;
  if (change.kind === "splice") {
    return (before as unknown[]).toSpliced(change.start, change.removed, ...change.added);
  }
  const { changed, gone } = change;
  const next = changed.map(
    ([key, part]) => [key, applyChange(memberOf(before as Members, key), part)] as const,
  );
  if (before instanceof Map) {
    const map = new Map([...before, ...next]);
    for (const key of gone) map.delete(key);
    return map;
  }
  const copy = (Array.isArray(before) ? [...before] : { ...(before as object) }) as Record<
    string,
    unknown
  >;
  for (const [key, value] of next) copy[key as string] = value;
  for (const key of gone) delete copy[key as string];
  return copy;
}

/**
 * A copy that a channel carries at its own size: bytes that came with an answer of the service are a
 * view of that whole answer, and would take it along.
 */
export function withOwnBytes<Value>(value: Value): Value {
  switch (kindOf(value)) {
    case "bytes":
      return (value as Uint8Array).slice() as Value;
    case "list":
      return (value as unknown[]).map(withOwnBytes) as Value;
    case "map":
      return new Map([...(value as Map<unknown, unknown>)].map(withOwnBytes)) as Value;
    case "object": {
      const members = Object.entries(value as object);
      return Object.fromEntries(members.map(([key, part]) => [key, withOwnBytes(part)])) as Value;
    }
    default:
      return value;
  }
}

function kindOf(value: unknown): "bytes" | "list" | "map" | "object" | null {
  if (typeof value !== "object" || value === null) return null;
  if (Array.isArray(value)) return "list";
  if (value instanceof Uint8Array) return "bytes";
  if (value instanceof Map) return "map";
  return Object.getPrototypeOf(value) === Object.prototype ? "object" : null;
}

const isSameBytes = (a: Uint8Array, b: Uint8Array) =>
  a.length === b.length && a.every((byte, index) => byte === b[index]);

const membersOf = (value: Members): [unknown, unknown][] =>
  value instanceof Map ? [...value] : Object.entries(value);

const memberOf = (value: Members, key: unknown): unknown =>
  value instanceof Map ? value.get(key) : (value as Record<string, unknown>)[key as string];

const hasMember = (value: Members, key: unknown): boolean =>
  value instanceof Map ? value.has(key) : Object.hasOwn(value, key as string);

function changeOfMembers(before: Members, after: Members): Change | null {
  const changed = membersOf(after).flatMap(([key, value]): [unknown, Change][] => {
    const change: Change | null = hasMember(before, key)
      ? changeOf(memberOf(before, key), value)
      : { kind: "value", value };
    return change ? [[key, change]] : [];
  });
  const gone = membersOf(before).flatMap(([key]) => (hasMember(after, key) ? [] : [key]));
  return changed.length + gone.length > 0 ? { kind: "members", changed, gone } : null;
}

function spliceOf(before: readonly unknown[], after: readonly unknown[]): Change {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && !changeOf(before[start], after[start])) start++;
  let kept = 0;
  while (kept < shorter - start && !changeOf(before.at(-1 - kept), after.at(-1 - kept))) kept++;
  const added = after.slice(start, after.length - kept);
  return { kind: "splice", start, removed: before.length - start - kept, added };
}
