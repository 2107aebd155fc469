import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import type { InlineStyle, TextWithEntities } from "@/text/formatted-text";
import { entitiesToInputDom } from "./build-tree";
import {
  createFormatElement,
  createLinkElement,
  createMentionChip,
  type MentionInsert,
} from "./elements";
import { FormatEdge } from "./format-edge";
import type { InputEvents } from "./input-events";
import {
  isAllOf,
  isInside,
  placeCaretAfter,
  placeCaretAtEnd,
  select,
  selectedRange,
} from "./places";
import { breakLine } from "./quote-edges";
import { inputDomToFormattedText } from "./read-tree";
import { revealCaret } from "./reveal-caret";
import { tidy } from "./tidy";
import { detectEmojiTrigger, detectMentionTrigger, detectSlashTrigger } from "./triggers";
import { type ChangeKind, UndoHistory } from "./undo-history";
import { wrapInFormat, wrapInLink } from "./wrap";

const triggers = {
  mention: [detectMentionTrigger, "onMentionQuery"],
  slash: [detectSlashTrigger, "onSlashQuery"],
  emoji: [detectEmojiTrigger, "onEmojiQuery"],
} as const;

type TriggerName = keyof typeof triggers;

/** The editable region and what can be done to it. Every change ends with `changed`. */
export class RichTextEditor {
  readonly region: HTMLElement;
  readonly history: UndoHistory;
  readonly edge: FormatEdge;
  /** An input method is at work: its tree must not be touched. */
  isComposing = false;
  /** The last selection in the region, for what is inserted while the focus is elsewhere. */
  lastRange: Range | null = null;
  readonly #events: () => InputEvents;
  readonly #triggerRanges = new Map<TriggerName, Range>();

  constructor(region: HTMLElement, events: () => InputEvents) {
    this.region = region;
    this.history = new UndoHistory(region);
    this.edge = new FormatEdge(region);
    this.#events = events;
    this.#read();
  }

  focus(): void {
    const range = selectedRange(this.region) ?? this.lastRange;
    this.region.focus({ preventScroll: true });
    // The platform would put the caret at the start.
    if (isInside(this.region, range)) select(range);
    else placeCaretAtEnd(this.region);
  }

  blur(): void {
    this.region.blur();
  }

  select(range: Range): void {
    this.region.focus({ preventScroll: true });
    select(range);
  }

  /** Reports no change, but answers what the input holds now: blocks of code stand in it as typed. */
  setContent(
    text: string,
    entities: readonly MessageEntity[],
    focusAtEnd: boolean,
  ): TextWithEntities {
    // The caret of who is in the input already would be left at the start.
    const isFocused = focusAtEnd || document.activeElement === this.region;
    const content = this.#replaceAll(entitiesToInputDom(text, entities));
    if (isFocused && text !== "") {
      this.region.focus({ preventScroll: true });
      placeCaretAtEnd(this.region);
      revealCaret(this.region);
    }
    return content;
  }

  /** Reports no change. */
  clear(): void {
    this.#replaceAll([]);
  }

  insertText(text: string): void {
    this.insert(document.createTextNode(text));
    this.edge.stay();
  }

  applyMention(mention: MentionInsert): void {
    // The space keeps the next word out of the mention, also for those who read the bare text.
    this.#complete("mention", createMentionChip(mention), document.createTextNode("\u00a0"));
  }

  applySlashCommand(name: string): void {
    this.#complete("slash", document.createTextNode(`/${name} `));
  }

  applyEmojiShortcut(emoji: string): void {
    this.#complete("emoji", document.createTextNode(emoji));
  }

  applyFormat(style: InlineStyle): void {
    const range = selectedRange(this.region);
    if (!range || range.collapsed) return;
    this.history.remember("other");
    wrapInFormat(this.region, range, createFormatElement(style));
    this.changed();
  }

  addLink(range: Range, href: string): void {
    if (range.collapsed || !isInside(this.region, range)) return;
    this.history.remember("other");
    const link = createLinkElement(href);
    wrapInLink(this.region, range, link);
    this.region.focus({ preventScroll: true });
    placeCaretAfter(link);
    this.changed();
  }

  /** Writes what was typed where the platform would put it into a format; false where it wouldn't. */
  type(text: string): boolean {
    const range = selectedRange(this.region);
    if (text && range && !range.collapsed && isAllOf(this.region, range)) {
      this.insert(document.createTextNode(text), range, "typing");
      this.edge.stay();
      return true;
    }
    this.history.remember("typing");
    if (!text || !this.edge.typeOutside(text)) return false;
    this.typed();
    return true;
  }

  breakLine(): void {
    this.history.remember("typing");
    breakLine(this.region);
    this.typed();
    revealCaret(this.region);
  }

  travel(way: "undo" | "redo"): void {
    if (!this.history[way]()) return;
    this.changed();
    revealCaret(this.region);
  }

  /** Puts nodes at the given place, else at the caret, else at the end. */
  insert(
    content: Node,
    place: Range | null | undefined = this.edge.outside() ??
      selectedRange(this.region) ??
      this.lastRange,
    kind: ChangeKind = "other",
  ): void {
    const last = content instanceof DocumentFragment ? content.lastChild : content;
    if (!last) return;
    this.history.remember(kind);
    this.region.focus({ preventScroll: true });
    if (isInside(this.region, place) && isAllOf(this.region, place)) {
      // Who writes over everything begins anew: in the old formats they couldn't get out of them.
      this.region.replaceChildren(content);
    } else if (isInside(this.region, place)) {
      place.deleteContents();
      place.insertNode(content);
    } else {
      this.region.append(content);
    }
    this.lastRange = placeCaretAfter(last).cloneRange();
    this.changed();
    revealCaret(this.region);
  }

  /** After what was typed or deleted: the next letter belongs to the same format. */
  typed(): void {
    this.changed();
    this.edge.stay();
  }

  /** After every change: tells the owner what is written now and what stands at the caret. */
  changed(): void {
    if (!this.isComposing) tidy(this.region);
    const { text, entities } = this.#read();
    this.#events().onChange(text, entities);
    for (const name of Object.keys(triggers) as TriggerName[]) {
      const [detect, report] = triggers[name];
      const found = detect(this.region);
      if (found) this.#triggerRanges.set(name, found.range);
      else this.#triggerRanges.delete(name);
      this.#events()[report]?.(
        found && { text: found.query, rect: found.range.getBoundingClientRect() },
      );
    }
  }

  #read(): TextWithEntities {
    const content = inputDomToFormattedText(this.region);
    // Shows the placeholder.
    this.region.toggleAttribute("data-empty", content.text === "");
    return content;
  }

  #replaceAll(nodes: readonly Node[]): TextWithEntities {
    this.region.replaceChildren(...nodes);
    this.history.forget();
    this.lastRange = null;
    tidy(this.region);
    return this.#read();
  }

  /** Puts nodes where the trigger and its query stand, or else at the caret. */
  #complete(trigger: TriggerName, ...nodes: Node[]): void {
    const range = this.#triggerRanges.get(trigger);
    this.#triggerRanges.delete(trigger);
    const content = document.createDocumentFragment();
    content.append(...nodes);
    this.#events()[triggers[trigger][1]]?.(null);
    this.insert(content, isInside(this.region, range) ? range : undefined);
  }
}
