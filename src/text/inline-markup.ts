import type { FormattedText, MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import { emailRun, linkRun } from "./auto-entities";
import {
  type InlineStyle,
  inCanonicalOrder,
  LONGEST_ADDRESS,
  LONGEST_LANGUAGE,
  plainEntity,
  preEntity,
  type TextWithEntities,
  textUrlEntity,
  validEntities,
} from "./formatted-text";

const fence = "```";

/** In the order in which they are tried: a pair of backticks only where no fence closes. */
const INLINE_MARKER_PAIRS: readonly (readonly [marker: string, style: InlineStyle])[] = [
  ["**", "bold"],
  ["__", "italic"],
  ["~~", "strike"],
  ["||", "spoiler"],
  ["`", "code"],
];

const webAddress = /^(?:https?:\/\/|www\.)\S+$/i;

/** Addresses and handles. Without a marker inside them they would name something else. */
const wholeRun = new RegExp(`${linkRun.source}|@[a-z]\\w+`, "gi");

/** Entities whose text is no prose: a marker in it is a part of a name or of code. */
const literalKinds = new Set<MessageEntity["kind"]["case"]>([
  "code",
  "pre",
  "mention",
  "mentionName",
  "roleMention",
]);

/** What markup may do at a position of the input. */
const FREE = 0;
/** Inside an address or a handle: markup may end here but doesn't begin. */
const NO_START = 1;
/** Inside a literal entity, or in a text from before its edit: every character stays. */
const LITERAL = 2;
/** In a text from before its edit, until it is known which markers there get their other half now. */
const OLD = 3;

function markupLimits(
  text: string,
  entities: readonly MessageEntity[],
  edited: FormattedText | undefined,
): Uint8Array {
  const limits = new Uint8Array(text.length);
  for (const { index, 0: run } of text.matchAll(wholeRun)) {
    limits.fill(NO_START, index, index + run.length);
  }
  for (const { index, 1: before = "", 2: run = "" } of text.matchAll(emailRun)) {
    const start = index + before.length;
    // Markup around an address begins before it.
    const name = run.search(/[^*_~|`[>(]/);
    limits.fill(NO_START, start + name, start + run.length);
  }
  if (edited) keepUntouched(limits, text, edited);
  for (const { offset, length, kind } of entities) {
    if (literalKinds.has(kind.case)) limits.fill(LITERAL, offset, offset + length);
  }
  if (edited) completePairs(limits, text);
  return limits;
}

/**
 * Somebody adds the marker that they forgot: the old one that it completes is markup now too. Two old
 * ones were meant as they stand, and new ones belong together.
 */
function completePairs(limits: Uint8Array, text: string): void {
  const free = (start: number, end: number) => {
    for (let at = start; at < end; at++) if (limits[at] === OLD) limits[at] = FREE;
  };
  /** Gives the pairs that are whole now. */
  const complete = (places: readonly number[], { length }: string): number[][] => {
    const partsOf = (at: number) => limits.subarray(at, at + length);
    const markers = places.filter((at) => !partsOf(at).includes(LITERAL));
    const isOld = (at: number) => partsOf(at).every((limit) => limit === OLD);
    if (markers.filter(isOld).length % 2 === 0 || markers.length % 2 === 1) return [];
    const pairs = markers.flatMap((at, index) =>
      index % 2 === 0 ? [[at, markers[index + 1] as number]] : [],
    );
    const completed = pairs.filter((pair) => !pair.every(isOld));
    for (const at of completed.flat()) free(at, at + length);
    return completed;
  };

  for (const [start = 0, end = 0] of complete(placesOf(fence, text), fence)) {
    // The name of the language belongs to its fence.
    free(start, Math.min(text.indexOf("\n", start), end));
  }
  for (const [marker] of INLINE_MARKER_PAIRS) {
    let lineStart = 0;
    for (const line of text.split("\n")) {
      const start = lineStart;
      lineStart += line.length + 1;
      complete(
        markersIn(line, marker).map((at) => start + at),
        marker,
      );
    }
  }
  for (const [at, limit] of limits.entries()) if (limit === OLD) limits[at] = LITERAL;
}

function placesOf(marker: string, text: string): number[] {
  const places: number[] = [];
  for (let at = text.indexOf(marker); at >= 0; at = text.indexOf(marker, at + marker.length)) {
    places.push(at);
  }
  return places;
}

/** Where the marker stands in a line. Three backticks are none of one. */
const markersIn = (line: string, marker: string): number[] =>
  placesOf(marker, line).filter(
    (at) => marker !== "`" || (line[at - 1] !== "`" && line[at + 1] !== "`"),
  );

/** A block of code as it is typed: the input shows it so, and sending makes it a block again. */
export const typedCodeBlock = (language: string, code: string): string =>
  `${fence}${language}\n${code}\n${fence}`;

/** A text as the input shows it, and what in it may be markup: the edges of its blocks of code. */
function asShown({ text, entities }: FormattedText): { shown: string; limits: Uint8Array } {
  let shown = "";
  const edges: [start: number, end: number][] = [];
  let position = 0;
  for (const { offset, length, kind } of inCanonicalOrder(validEntities(entities, text))) {
    if (kind.case !== "pre" || offset < position) continue;
    shown += text.slice(position, offset);
    position = offset + length;
    const start = shown.length;
    shown += typedCodeBlock(kind.value.language, text.slice(offset, position));
    edges.push(
      [start, start + fence.length + kind.value.language.length + 1],
      [shown.length - fence.length - 1, shown.length],
    );
  }
  shown += text.slice(position);
  const limits = new Uint8Array(shown.length).fill(OLD);
  for (const edge of edges) limits.fill(FREE, ...edge);
  // A quote that is put before an old line ends with it.
  for (let at = shown.indexOf("\n"); at >= 0; at = shown.indexOf("\n", at + 1)) limits[at] = FREE;
  return { shown, limits };
}

/**
 * What a message had before its edit was read for markup when it was sent: only the middle between
 * what both texts begin and end with is new.
 */
function keepUntouched(limits: Uint8Array, text: string, edited: FormattedText): void {
  const { shown, limits: before } = asShown(edited);
  const shorter = Math.min(text.length, shown.length);
  let head = 0;
  while (head < shorter && text[head] === shown[head]) head++;
  let tail = 0;
  while (tail < shorter - head && text.at(-1 - tail) === shown.at(-1 - tail)) tail++;
  const keep = (limit: number, at: number) => {
    // A marker in an address is a part of it.
    limits[at] = limit === OLD && limits[at] === NO_START ? LITERAL : limit;
  };
  before.subarray(0, head).forEach(keep);
  before.subarray(shown.length - tail).forEach((limit, index) => {
    keep(limit, text.length - tail + index);
  });
}

/** Walks once over the input, builds the output and remembers where each position went. */
class MarkupWalk {
  position = 0;
  output = "";
  readonly found: MessageEntity[] = [];
  readonly #moved: number[] = [];
  readonly #limits: Uint8Array;

  constructor(
    readonly text: string,
    entities: readonly MessageEntity[],
    edited?: FormattedText,
  ) {
    this.#limits = markupLimits(text, entities, edited);
  }

  get mayStart(): boolean {
    return this.#limits[this.position] === FREE;
  }

  /** Whether no literal character lies in the range. */
  isMarkup(start: number, end: number): boolean {
    return !this.#limits.subarray(start, end).includes(LITERAL);
  }

  has(marker: string, at = this.position): boolean {
    return this.text.startsWith(marker, at) && this.isMarkup(at, at + marker.length);
  }

  /** Where the marker stands next, -1 when it doesn't. */
  find(marker: string, from: number): number {
    let at = this.text.indexOf(marker, from);
    while (at >= 0 && !this.isMarkup(at, at + marker.length)) {
      at = this.text.indexOf(marker, at + 1);
    }
    return at;
  }

  copyTo(end: number): void {
    const shift = this.output.length - this.position;
    this.output += this.text.slice(this.position, end);
    for (; this.position < end; this.position++) this.#moved.push(this.position + shift);
  }

  removeTo(end: number): void {
    for (; this.position < end; this.position++) this.#moved.push(this.output.length);
  }

  /** Of the input up to `next`, keeps `start` to `end` under an entity. */
  keep(
    start: number,
    end: number,
    next: number,
    entity: (offset: number, length: number) => MessageEntity,
  ): void {
    this.removeTo(start);
    const offset = this.output.length;
    this.copyTo(end);
    this.removeTo(next);
    if (end > start) this.found.push(entity(offset, end - start));
  }

  /** The output place of an input position; the input's end is the output's. */
  moved(position: number): number {
    return this.#moved[position] ?? this.output.length;
  }
}

/** Lines behind ">". The end of the quote stands for the line feed after its last line. */
function quoteBlock(walk: MarkupWalk): boolean {
  const { text } = walk;
  const startsLine = walk.position === 0 || text[walk.position - 1] === "\n";
  if (!startsLine || !walk.has(">") || !/[ \n]/.test(text[walk.position + 1] ?? "")) return false;
  const offset = walk.output.length;
  for (;;) {
    walk.removeTo(walk.position + 1);
    if (walk.has(" ")) walk.removeTo(walk.position + 1);
    const feed = walk.find("\n", walk.position);
    walk.copyTo(feed < 0 ? text.length : feed);
    if (feed < 0) break;
    if (!walk.has(">", feed + 1)) {
      walk.removeTo(feed + 1);
      break;
    }
    walk.copyTo(feed + 1);
  }
  const length = walk.output.length - offset;
  if (length > 0) walk.found.push(plainEntity("blockquote", offset, length));
  return true;
}

function fencedBlock(walk: MarkupWalk): boolean {
  const { text } = walk;
  if (!walk.has(fence)) return false;
  let start = walk.position + fence.length;
  const close = walk.find(fence, start);
  if (close < 0) return false;
  let language = "";
  const feed = text.indexOf("\n", start);
  if (feed >= 0 && feed < close && walk.isMarkup(start, feed + 1)) {
    const named = text.slice(start, feed).trim();
    // What is too long for a name is code that begins in this line.
    if (named.length <= LONGEST_LANGUAGE) {
      language = named;
      start = feed + 1;
    }
  }
  let end = close;
  if (end > start && walk.has("\n", end - 1)) {
    end--;
    if (end > start && walk.has("\r", end - 1)) end--;
  }
  walk.keep(start, end, close + fence.length, (offset, length) =>
    preEntity(language, offset, length),
  );
  return true;
}

function markedPair(walk: MarkupWalk): boolean {
  for (const [marker, style] of INLINE_MARKER_PAIRS) {
    if (!walk.has(marker)) continue;
    const start = walk.position + marker.length;
    const end = walk.find(marker, start);
    if (end <= start || walk.text.slice(start, end).includes("\n")) continue;
    walk.keep(start, end, end + marker.length, (offset, length) =>
      plainEntity(style, offset, length),
    );
    return true;
  }
  return false;
}

function namedLink(walk: MarkupWalk): boolean {
  const { text } = walk;
  if (!walk.has("[")) return false;
  const start = walk.position + 1;
  const end = walk.find("]", start);
  if (end <= start || text[end + 1] !== "(" || text.slice(start, end).includes("\n")) return false;
  const close = text.indexOf(")", end + 2);
  const url = text.slice(end + 2, close);
  if (
    close < 0 ||
    url.length > LONGEST_ADDRESS ||
    !webAddress.test(url) ||
    !walk.isMarkup(end, close + 1)
  )
    return false;
  walk.keep(start, end, close + 1, (offset, length) => textUrlEntity(url, offset, length));
  return true;
}

/**
 * Turns typed markup into entities and moves the given ones to their new places. The first rule
 * that fits takes its text as it is, so markup doesn't nest; markup that doesn't close stays. Of an
 * edited text only what is new is read.
 */
export function parseInlineMarkup(
  text: string,
  entities: readonly MessageEntity[] = [],
  edited?: FormattedText,
): TextWithEntities {
  const walk = new MarkupWalk(text, entities, edited);
  while (walk.position < text.length) {
    const parsed =
      walk.mayStart &&
      (quoteBlock(walk) || fencedBlock(walk) || markedPair(walk) || namedLink(walk));
    if (!parsed) walk.copyTo(walk.position + 1);
  }
  const moved = entities.map((entity) => {
    const offset = walk.moved(entity.offset);
    return { ...entity, offset, length: walk.moved(entity.offset + entity.length) - offset };
  });
  return {
    text: walk.output,
    entities: [...moved.filter(({ length }) => length > 0), ...walk.found],
  };
}
