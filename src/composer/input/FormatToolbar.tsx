/*
 * Draws a bar of style buttons, or a field for a link's address, in a portal on the body and
 * places it by the range it is given. It changes no text itself: presses and the typed address go
 * to its owner through callbacks, and the owner decides through isLinking which of the two is
 * shown. The place is worked out before the first paint and again on scrolling, resizing, a new
 * range or a switch between buttons and field.
 */
import { Check, Code, EyeOff, Link, Quote } from "lucide-react";
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { clamp } from "@/lib/clamp";
import type { InlineStyle } from "@/text/formatted-text";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import { useEscape } from "@/ui/history/escape";
import { popupSurface } from "@/ui/menus/styles";

type FormatToolbarProps = {
  /** The text that the buttons act on. */
  range: Range;
  /** Shows the field for a link's address in place of the buttons. */
  isLinking: boolean;
  onFormat: (style: InlineStyle) => void;
  /**
   * Asks the owner to set isLinking; the bar keeps no such state itself.
   */
  onLinkWanted: () => void;
  /** Gets what was typed into the field. */
  onLink: (address: string) => void;
  onLeaveLink: () => void;
};

const formats: readonly { style: InlineStyle; name: string; face: ReactNode }[] = [
  { style: "bold", name: "Bold", face: <b>B</b> },
  { style: "italic", name: "Italic", face: <i>I</i> },
  { style: "underline", name: "Underline", face: <u className="underline-offset-2">U</u> },
  { style: "strike", name: "Strike", face: <s>S</s> },
  { style: "code", name: "Mono", face: <Code /> },
  { style: "spoiler", name: "Spoiler", face: <EyeOff /> },
  { style: "blockquote", name: "Quote", face: <Quote /> },
];

const gap = 6;
/**
 * The least distance in pixels from the window's edges, while the gap is the distance from the
 * text.
 */
const margin = 8;

/** Floats above the selected text. Pressing it leaves the selection alone. */
export function FormatToolbar({
  range,
  isLinking,
  onFormat,
  onLinkWanted,
  ...link
}: FormatToolbarProps) {
  const bar = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the field is wider than the buttons
  useLayoutEffect(() => {
    const place = () => {
      // The rectangle is read anew on each call, since scrolling moves the text under a bar that
      // is fixed to the window.
      if (bar.current) placeAbove(bar.current, range.getBoundingClientRect());
    };
    place();
    // Scroll events of inner elements don't bubble, so only capturing lets the window hear them.
    // The removal has to pass the same flag, or the listener would stay.
    window.addEventListener("scroll", place, true);
    window.addEventListener("resize", place);
    return () => {
      window.removeEventListener("scroll", place, true);
      window.removeEventListener("resize", place);
    };
  }, [range, isLinking]);

  return createPortal(
    <div
      ref={bar}
      role="toolbar"
      className={cn(
        popupSurface,
        "popup-motion fixed z-(--level-popup) flex gap-0.5 rounded-lg p-1 [&_button]:rounded-sm",
      )}
      data-state="open"
      onMouseDown={(event) => {
        // The default of a mouse press would move the focus and drop the selection that the
        // buttons act on. The address field is exempt, as it needs the focus and a caret.
        if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
      }}
    >
      {isLinking ? (
        <LinkField {...link} />
      ) : (
        <>
          {formats.map(({ style, name, face }) => (
            <ToolButton key={style} name={name} face={face} onClick={() => onFormat(style)} />
          ))}
          <ToolButton name="Link" face={<Link />} onClick={onLinkWanted} />
        </>
      )}
    </div>,
    document.body,
  );
}

function ToolButton(props: { name: string; face: ReactNode; onClick: () => void }) {
  const { name, face, onClick } = props;
  return (
    <IconButton
      aria-label={name}
      icon={face}
      size="sm"
      tabIndex={-1}
      className="text-base text-current"
      onClick={onClick}
    />
  );
}

function LinkField({ onLink, onLeaveLink }: Pick<FormatToolbarProps, "onLink" | "onLeaveLink">) {
  const field = useRef<HTMLInputElement>(null);
  // Begins empty for each link, because the field is mounted only while isLinking holds.
  const [address, setAddress] = useState("");
  useEscape("field", true, onLeaveLink);
  useEffect(() => {
    // Not while the key is still being handled that opened it.
    const timer = setTimeout(() => field.current?.focus({ preventScroll: true }));
    return () => clearTimeout(timer);
  }, []);
  return (
    <>
      <Input
        ref={field}
        className="h-8 w-54 rounded-sm"
        placeholder="https://…"
        inputMode="url"
        value={address}
        onChange={(event) => setAddress(event.target.value)}
        onKeyDown={(event) => {
          // React hands keys on to the form that the input stands in.
          event.stopPropagation();
          // An Enter that confirms an input method's word must not finish the link.
          if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
          event.preventDefault();
          onLink(address);
        }}
      />
      <IconButton
        aria-label="OK"
        icon={<Check />}
        size="sm"
        variant="solid"
        onClick={() => onLink(address)}
      />
    </>
  );
}

/** In the middle above the text; below it where there is no room. */
function placeAbove(bar: HTMLElement, text: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = bar;
  // Text at 100 with a width of 50 and a bar 200 wide give 100 + 25 - 100 = 25. The clamp then
  // keeps the bar within the window's margins.
  const left = text.left + text.width / 2 - width / 2;
  const top = text.top - gap - height;
  bar.style.left = `${clamp(left, margin, window.innerWidth - width - margin)}px`;
  // With the text's top at 40 and a bar 36 high, top is 40 - 6 - 36 = -2, less than the margin, so
  // the bar goes 6 below the text.
  bar.style.top = `${top >= margin ? top : text.bottom + gap}px`;
}
