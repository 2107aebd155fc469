import { bytes, utf8Bytes } from "./bytes";

/*
 * What every text and value passes before it may become telemetry: secrets and queries go, and no
 * value costs more than its budget. No code of the values themselves runs.
 */

export const PRIVATE_KEY =
  /(?:password|authorization|cookie|token|secret|credential|access.?hash|private.?key|content|^text$|^body$|^draft$|^email$|^phone$|display.?name|file.?name|recentLogs)/i;
export const MAX_NODES = 2000;
export const MAX_ITEMS = 100;
export const MAX_DEPTH = 8;
export const MAX_STRING = 4096;

const redacted = "[REDACTED]";

function withoutQuery(address: string): string {
  try {
    const { origin, pathname } = new URL(address);
    return origin + pathname;
  } catch {
    return "[URL]";
  }
}

/**
 * Cuts query and fragment off whatever has a "/" before them. One way through the text: a pattern
 * would begin anew at every "/" of a picture in an error's text, and freeze the page for a minute.
 */
function withoutPathQueries(text: string): string {
  const end = /[\s<>"'?#]/g;
  const query = /[^\s<>"')]+/y;
  let kept = "";
  let keptTo = 0;
  let start = 0;
  for (let found = end.exec(text); found; found = end.exec(text)) {
    const at = found.index;
    query.lastIndex = at + 1;
    const isQuery =
      (found[0] === "?" || found[0] === "#") &&
      text.slice(start, at).includes("/") &&
      query.test(text);
    start = at + 1;
    if (isQuery) {
      kept += text.slice(keptTo, at);
      keptTo = query.lastIndex;
      start = keptTo;
    }
    end.lastIndex = start;
  }
  return kept + text.slice(keptTo);
}

/** Without any of these there is nothing to find: so it is with most texts. */
const mayHide = /[/:=]|eyJ|bearer\s/i;

export function sanitizeText(value: string): string {
  if (!mayHide.test(value)) return value.slice(0, MAX_STRING);
  const text = value
    .replace(/Bearer\s+[\w.~+/-]+=*/gi, `Bearer ${redacted}`)
    .replace(/\beyJ[\w-]+\.[\w-]+\.[\w-]+\b/g, redacted)
    .replace(
      /((?:access[_-]?token|refresh[_-]?token|token|secret|password|authorization)["']?\s*[:=]\s*["']?)[^\s&"',;}]+/gi,
      `$1${redacted}`,
    )
    .replace(/https?:\/\/[^\s<>"')]+/g, withoutQuery);
  return withoutPathQueries(text).slice(0, MAX_STRING);
}

/** One walk through a value, with what it may still cost. */
class Projection {
  readonly #path = new Set<object>();
  #nodes = 0;

  constructor(
    private left: number,
    private readonly clean: (text: string) => string,
  ) {}

  visit(value: unknown, depth: number): unknown {
    this.#nodes++;
    if (this.#nodes > MAX_NODES || depth > MAX_DEPTH) return { omitted: "diagnostic_budget" };
    this.left -= 32;
    if (this.left < 0) return { omitted: "byte_budget" };
    if (value === null || value === undefined) return null;
    switch (typeof value) {
      case "string":
        return this.#text(value);
      case "boolean":
        return value;
      case "number":
        return Number.isFinite(value) ? value : String(value);
      case "bigint":
        return String(value);
      case "function":
      case "symbol":
        return `[${typeof value}]`;
    }
    if (this.#path.has(value)) return { omitted: "cycle" };
    this.#path.add(value);
    try {
      return this.#object(value, depth);
    } catch {
      return { omitted: "unreadable" };
    } finally {
      this.#path.delete(value);
    }
  }

  #text(value: string): string {
    let text = this.clean(value);
    let size = bytes(text);
    if (size > this.left) {
      // An escaped character takes six bytes at most.
      text = `${text.slice(0, Math.max(0, Math.floor((this.left - 48) / 6)))}[truncated]`;
      size = bytes(text);
    }
    this.left -= size;
    return text;
  }

  #object(value: object, depth: number): unknown {
    if (value instanceof Uint8Array) return { type: "bytes", length: value.length };
    if (typeof Blob !== "undefined" && value instanceof Blob) {
      return { type: "blob", size: value.size, mime: value.type };
    }
    if (value instanceof Date) {
      return Number.isNaN(value.getTime()) ? null : value.toISOString();
    }
    return Array.isArray(value) ? this.#list(value, depth) : this.#record(value, depth);
  }

  #list(list: readonly unknown[], depth: number): unknown[] {
    const items: unknown[] = [];
    while (items.length < Math.min(list.length, MAX_ITEMS) && this.left >= 128) {
      items.push(this.#member(list, String(items.length), depth));
    }
    if (items.length < list.length) items.push({ omitted: list.length - items.length });
    return items;
  }

  #record(record: object, depth: number): Record<string, unknown> {
    const keys = Object.getOwnPropertyNames(record);
    const members: [string, unknown][] = [];
    for (const key of keys.slice(0, MAX_ITEMS)) {
      const length = utf8Bytes(key);
      if (this.left < 128 || length > 256) break;
      this.left -= length + 16;
      members.push([key, PRIVATE_KEY.test(key) ? redacted : this.#member(record, key, depth)]);
    }
    const omitted = keys.length - members.length;
    if (omitted > 0) members.push(["omittedKeys", omitted]);
    // Unlike an assignment, this also keeps a member named "__proto__".
    return Object.fromEntries(members);
  }

  /** A getter is never run. */
  #member(owner: object, key: string, depth: number): unknown {
    const property = Object.getOwnPropertyDescriptor(owner, key);
    return property && "value" in property ? this.visit(property.value, depth + 1) : "[accessor]";
  }
}

/** What may be told of any value: plain JSON of at most so many bytes, without private members. */
export function diagnosticValue(
  value: unknown,
  maxBytes = 16_384,
  clean: (text: string) => string = sanitizeText,
): unknown {
  const result = new Projection(maxBytes - 128, clean).visit(value, 0);
  return bytes(result) > maxBytes ? { omitted: "byte_budget" } : result;
}
