import { bytes, utf8Bytes } from "./bytes";
import { remembering } from "./remembering";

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

/**
 * What stands in a path and lets in whoever knows it: a sign-in or recovery under way, an invitation, a
 * call. With such a token a report would give the account away.
 */
const secretInPath = /(\/(?:auth\/flow|join|call)\/|\/(?:\+|%2B))[\w-]{16,}/gi;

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

/**
 * Three parts between dots, the first of which holds the beginning of a token. It is looked for from
 * the part's start alone: begun anew at each "eyJ", a long part would be read thousands of times.
 */
const partsWithToken = /(?<![\w-])(?=[\w-]*?\beyJ[\w-])[\w-]+\.[\w-]+\.[\w-]+\b/g;
const withoutToken = (parts: string): string =>
  parts.slice(0, parts.search(/\beyJ[\w-]/)) + redacted;

/** Without any of these there is nothing to find: so it is with most texts. */
const mayHide = /[/:=]|eyJ|bearer\s/i;

export function sanitizeText(value: string): string {
  if (!mayHide.test(value)) return value.slice(0, MAX_STRING);
  const text = value
    .replace(/Bearer\s+[\w.~+/-]+=*/gi, `Bearer ${redacted}`)
    .replace(partsWithToken, withoutToken)
    .replace(
      /((?:access[_-]?token|refresh[_-]?token|token|secret|password|authorization)["']?\s*[:=]\s*["']?)[^\s&"',;}]+/gi,
      `$1${redacted}`,
    )
    .replace(/https?:\/\/[^\s<>"')]+/g, withoutQuery);
  return withoutPathQueries(text).replace(secretInPath, `$1${redacted}`).slice(0, MAX_STRING);
}

/** JSON writes such a text as it is. */
const isPlain = (text: string) => /^[ !#-[\]-~]*$/.test(text);

/** The same few keys come with every event. */
const aboutKey = remembering((key) => ({
  bytes: utf8Bytes(key),
  isPlain: isPlain(key),
  isPrivate: PRIVATE_KEY.test(key),
}));

/** One walk through a value, with what it may still cost. */
class Projection {
  readonly #path = new Set<object>();
  #nodes = 0;
  /** Off once something may take more room than it was counted for. */
  isCounted = true;

  constructor(
    private left: number,
    private readonly clean: (text: string) => string,
  ) {}

  visit(value: unknown, depth: number): unknown {
    this.#nodes++;
    if (this.#nodes > MAX_NODES || depth > MAX_DEPTH) {
      this.isCounted = false;
      return { omitted: "diagnostic_budget" };
    }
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
        this.isCounted = false;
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
    let size = isPlain(text) ? text.length + 2 : bytes(text);
    if (size > this.left) {
      // An escaped character takes six bytes at most.
      text = `${text.slice(0, Math.max(0, Math.floor((this.left - 48) / 6)))}[truncated]`;
      size = bytes(text);
    }
    this.left -= size;
    return text;
  }

  #object(value: object, depth: number): unknown {
    const base = Object.getPrototypeOf(value);
    if (base === Object.prototype || base === null) return this.#record(value, depth);
    this.isCounted = false;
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
    const members: Record<string, unknown> = {};
    let count = 0;
    for (const key of keys) {
      const about = aboutKey(key);
      if (count === MAX_ITEMS || this.left < 128 || about.bytes > 256) break;
      this.left -= about.bytes + 16;
      count++;
      if (!about.isPlain) this.isCounted = false;
      setMember(members, key, about.isPrivate ? redacted : this.#member(record, key, depth));
    }
    if (count < keys.length) setMember(members, "omittedKeys", keys.length - count);
    return members;
  }

  /** A getter is never run. */
  #member(owner: object, key: string, depth: number): unknown {
    const property = Object.getOwnPropertyDescriptor(owner, key);
    return property && "value" in property ? this.visit(property.value, depth + 1) : "[accessor]";
  }
}

/** An assignment would lose a member named "__proto__". */
function setMember(record: Record<string, unknown>, key: string, value: unknown): void {
  if (key !== "__proto__") record[key] = value;
  else
    Object.defineProperty(record, key, {
      value,
      enumerable: true,
      configurable: true,
      writable: true,
    });
}

/** What may be told of any value: plain JSON of at most so many bytes, without private members. */
export function diagnosticValue(
  value: unknown,
  maxBytes = 16_384,
  clean: (text: string) => string = sanitizeText,
): unknown {
  const projection = new Projection(maxBytes - 128, clean);
  const result = projection.visit(value, 0);
  const isSmall = projection.isCounted || bytes(result) <= maxBytes;
  return isSmall ? result : { omitted: "byte_budget" };
}
