import type { InlineStyle } from "@/text/formatted-text";
import { copyRange, pastedContent, pastedFiles } from "./clipboard";
import type { InputEvents } from "./input-events";
import { placeAtPoint, placeCaret, selectedRange } from "./places";
import { unquoteAtStart } from "./quote-edges";
import type { RichTextEditor } from "./rich-text-editor";
import { shortcutOf } from "./shortcuts";

/** What only the formatting toolbar wants to know. */
export type SelectionEvents = {
  /** The selected text, or null while there is only a caret or nothing. */
  onSelect: (range: Range | null) => void;
  /** The link shortcut was pressed over this text. */
  onLinkWanted: (range: Range) => void;
};

/** Formats that menus of the system apply. */
const systemFormats: Partial<Record<string, InlineStyle>> = {
  formatBold: "bold",
  formatItalic: "italic",
  formatUnderline: "underline",
  formatStrikeThrough: "strike",
};

/**
 * Hands what people do in the region to the editor. Letters and deletions are left to the platform,
 * whose keyboards and input methods need that.
 */
export class InputListener {
  readonly #editor: RichTextEditor;
  readonly #events: () => InputEvents;
  readonly #selection: SelectionEvents;
  /** Where something was let go. Safari names the place that the text was taken from. */
  #dropPlace: Range | null = null;

  constructor(editor: RichTextEditor, events: () => InputEvents, selection: SelectionEvents) {
    this.#editor = editor;
    this.#events = events;
    this.#selection = selection;
  }

  /** Listens until the returned function is called. */
  start(): () => void {
    const { region } = this.#editor;
    const stop = new AbortController();
    const { signal } = stop;
    region.addEventListener("keydown", (event) => this.#keyDown(event), { signal });
    region.addEventListener("beforeinput", (event) => this.#beforeInput(event), { signal });
    region.addEventListener("input", (event) => this.#input(event as InputEvent), { signal });
    region.addEventListener("compositionstart", () => this.#startComposition(), { signal });
    region.addEventListener("compositionend", (event) => this.#endComposition(event), { signal });
    region.addEventListener("paste", (event) => this.#paste(event), { signal });
    region.addEventListener("copy", (event) => this.#copy(event), { signal });
    region.addEventListener("cut", (event) => this.#copy(event), { signal });
    region.addEventListener("dragstart", (event) => this.#drag(event), { signal });
    region.addEventListener("drop", (event) => this.#noteDrop(event), { signal });
    region.addEventListener("blur", () => this.#selection.onSelect(null), { signal });
    document.addEventListener("selectionchange", () => this.#selectionChanged(), { signal });
    return () => stop.abort();
  }

  #keyDown(event: KeyboardEvent): void {
    // Keys of an input method: Enter confirms its word, arrows choose among its proposals.
    if (event.isComposing || event.keyCode === 229) return;
    if (this.#takesKey(event)) event.preventDefault();
  }

  #takesKey(event: KeyboardEvent): boolean {
    const events = this.#events();
    const { onMentionKey, onSlashKey, onEmojiKey } = events;
    if (onMentionKey?.(event) || onSlashKey?.(event) || onEmojiKey?.(event)) return true;
    const { key, shiftKey, ctrlKey, metaKey } = event;
    if (key === "ArrowUp" && !shiftKey && !ctrlKey && !metaKey) {
      const isEmpty = this.#editor.region.textContent.trim() === "";
      return isEmpty && (events.onArrowUpEmpty?.() ?? false);
    }
    const shortcut = shortcutOf(event);
    if (shortcut === "undo" || shortcut === "redo") {
      this.#editor.travel(shortcut);
    } else if (shortcut === "link") {
      const text = this.#selectedText();
      if (text) this.#selection.onLinkWanted(text);
    } else if (shortcut) {
      this.#editor.applyFormat(shortcut);
    } else if (key === "Enter" && !shiftKey) {
      events.onEnter();
    } else {
      return false;
    }
    return true;
  }

  /**
   * Safari gives keys to what was selected last, also while a button or a dialog over the chat has the
   * focus: they would change a text that nobody looks at.
   */
  #isElsewhere(): boolean {
    const { activeElement, body } = document;
    return activeElement !== this.#editor.region && activeElement !== body;
  }

  #beforeInput(event: InputEvent): void {
    // Text is dragged without the focus.
    if (this.#isElsewhere() && !/Drag|Drop/.test(event.inputType)) {
      event.preventDefault();
      return;
    }
    // Some keyboards compose every word, and their Enter ends the message all the same.
    const isFree = !this.#editor.isComposing || event.inputType === "insertParagraph";
    if (isFree && this.#takesInput(event)) event.preventDefault();
  }

  /** Whether the input is done with; the platform does the rest. */
  #takesInput(event: InputEvent): boolean {
    const editor = this.#editor;
    const { inputType, data } = event;
    switch (inputType) {
      case "historyUndo":
        editor.travel("undo");
        return true;
      case "historyRedo":
        editor.travel("redo");
        return true;
      case "insertParagraph":
        // The Enter of keyboards that report no keys.
        this.#events().onEnter();
        return true;
      case "insertLineBreak":
        editor.breakLine();
        return true;
      case "insertFromDrop":
        this.#drop(event);
        return true;
      case "deleteByDrag":
        editor.history.remember("dragging");
        return false;
      case "insertText":
        if (!data?.includes("\n")) return editor.type(data ?? "");
        // Several lines at once, from a keyboard's clipboard: the platform would make blocks of them.
        editor.insertText(data);
        return true;
    }
    if (inputType.startsWith("format")) {
      const style = systemFormats[inputType];
      if (style) editor.applyFormat(style);
      return true;
    }
    editor.history.remember(inputType.startsWith("delete") ? "deleting" : "other");
    if (inputType !== "deleteContentBackward" || !unquoteAtStart(editor.region)) return false;
    editor.typed();
    return true;
  }

  #input({ inputType }: InputEvent): void {
    // The platform remembers the style of what was deleted and would write on in it.
    if (inputType.startsWith("delete") && !this.#editor.isComposing) {
      const caret = selectedRange(this.#editor.region);
      if (caret) placeCaret(caret.startContainer, caret.startOffset);
    }
    this.#editor.typed();
  }

  #startComposition(): void {
    this.#editor.history.remember("typing");
    this.#editor.edge.startComposition();
    this.#editor.isComposing = true;
  }

  #endComposition({ data }: CompositionEvent): void {
    this.#editor.isComposing = false;
    this.#editor.edge.endComposition(data);
    this.#editor.typed();
  }

  #paste(event: ClipboardEvent): void {
    event.preventDefault();
    if (!event.clipboardData || this.#isElsewhere()) return;
    const { onPasteFiles } = this.#events();
    const files = pastedFiles(event.clipboardData);
    if (files.length > 0 && onPasteFiles) {
      onPasteFiles(files);
      return;
    }
    const content = pastedContent(event.clipboardData);
    if (content) this.#editor.insert(content);
  }

  #copy(event: ClipboardEvent): void {
    const text = this.#selectedText();
    if (!event.clipboardData || !text) return;
    event.preventDefault();
    copyRange(this.#editor.region, text, event.clipboardData);
    if (event.type === "cut") document.execCommand("delete");
  }

  /** What is let go in here again keeps its mentions. */
  #drag({ dataTransfer }: DragEvent): void {
    const text = this.#selectedText();
    if (dataTransfer && text) copyRange(this.#editor.region, text, dataTransfer);
  }

  #noteDrop({ clientX, clientY }: DragEvent): void {
    this.#dropPlace = placeAtPoint(this.#editor.region, clientX, clientY);
  }

  #drop({ dataTransfer }: InputEvent): void {
    const content = dataTransfer && pastedContent(dataTransfer);
    if (content) this.#editor.insert(content, this.#dropPlace, "dragging");
  }

  #selectionChanged(): void {
    const range = selectedRange(this.#editor.region);
    if (range) this.#editor.lastRange = range.cloneRange();
    if (!this.#editor.edge.isWhereTypingEnded() && !this.#editor.isComposing) {
      this.#editor.edge.leave();
      this.#editor.history.endStep();
    }
    const isFocused = document.activeElement === this.#editor.region;
    this.#selection.onSelect(isFocused ? this.#selectedText() : null);
  }

  #selectedText(): Range | null {
    const range = selectedRange(this.#editor.region);
    return range && !range.collapsed ? range.cloneRange() : null;
  }
}
