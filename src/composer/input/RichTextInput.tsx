/*
 * Renders an editable region and joins it to an editor that changes its content, a listener that
 * hands it what the user does, and a toolbar over the selected text. The editor is made once per
 * mounted field and is also the handle that the owner gets. The listener reports selections into
 * state here, which decides whether the toolbar shows and what it acts on.
 */
import "./rich-text.css";
import {
  type PointerEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { cn } from "@/ui/cn";
import { goesOnHere } from "@/ui/overlays/focus-trail";
import { FormatToolbar } from "./FormatToolbar";
import type { InputEvents } from "./input-events";
import { InputListener } from "./input-listener";
import { sanitizeLinkHref } from "./link-href";
import { RichTextEditor } from "./rich-text-editor";

/** What the composer does to the input. */
export type RichTextInputHandle = Pick<
  RichTextEditor,
  | "focus"
  | "blur"
  | "insertText"
  | "applyMention"
  | "applySlashCommand"
  | "applyEmojiShortcut"
  | "applyFormat"
  | "setContent"
  | "clear"
>;

type RichTextInputProps = InputEvents & {
  ref: Ref<RichTextInputHandle>;
  placeholder: string;
  className?: string;
  /** "none" keeps the on-screen keyboard away. */
  inputMode?: "none";
  onPointerDown?: (event: PointerEvent) => void;
  /** The id of the row that a list at the caret has chosen. */
  activeOption?: string;
};

/** The field for formatted text. Its content is its own: React draws only the frame. */
export function RichTextInput({
  ref,
  placeholder,
  className,
  inputMode,
  onPointerDown,
  activeOption,
  ...events
}: RichTextInputProps) {
  const region = useRef<HTMLDivElement>(null);
  const editor = useRef<RichTextEditor>(null);
  // Becomes null when the region loses the focus, which takes the toolbar away.
  const [selected, setSelected] = useState<Range | null>(null);
  /** The text that gets a link: the focus is in the field for its address. */
  const [linked, setLinked] = useState<Range | null>(null);
  // The linked text comes first: focusing the address field blurs the region and empties the
  // selection, yet the toolbar has to stay.
  const shown = linked ?? selected;

  // Editor and listener are created once but read the callbacks through this ref, so they call
  // those of the last render and not of the first.
  const latest = useRef(events);
  useLayoutEffect(() => {
    latest.current = events;
  });
  useImperativeHandle(ref, () => {
    // Handles are set in the layout phase, when the region is already in the document and before
    // the effect below needs the editor. An existing editor is kept if this runs again.
    editor.current ??= new RichTextEditor(region.current as HTMLElement, () => latest.current);
    return editor.current;
  }, []);
  useEffect(() => {
    if (!editor.current) return;
    const selection = { onSelect: setSelected, onLinkWanted: setLinked };
    // The function that start returns is the cleanup: it takes all listeners off.
    return new InputListener(editor.current, () => latest.current, selection).start();
  }, []);
  useLayoutEffect(() => {
    if (!linked) return;
    // Keeps the text marked while the focus is in the address field. Where the browser has no
    // highlight registry, the optional call skips creating the Highlight too.
    CSS.highlights?.set("composer-link", new Highlight(linked));
    return () => void CSS.highlights?.delete("composer-link");
  }, [linked]);

  const leaveLink = () => {
    if (linked) editor.current?.select(linked);
    setLinked(null);
  };
  const addLink = (address: string) => {
    const href = sanitizeLinkHref(address);
    // An address that is empty or has a scheme that isn't allowed gives null; then the text is
    // only selected again, without a link.
    if (linked && href) editor.current?.addLink(linked, href);
    else leaveLink();
    setLinked(null);
  };

  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: no other element takes formatted text */}
      <div
        ref={region}
        role="textbox"
        tabIndex={0}
        contentEditable
        suppressContentEditableWarning
        aria-multiline="true"
        aria-label={placeholder}
        aria-activedescendant={activeOption}
        data-testid="composer-input"
        {...goesOnHere}
        data-placeholder={placeholder}
        inputMode={inputMode}
        enterKeyHint="send"
        className={cn("rich-text", className)}
        onPointerDown={onPointerDown}
      />
      {shown && (
        <FormatToolbar
          range={shown}
          isLinking={linked !== null}
          onFormat={(style) => editor.current?.applyFormat(style)}
          onLinkWanted={() => setLinked(selected)}
          onLink={addLink}
          onLeaveLink={leaveLink}
        />
      )}
    </>
  );
}
