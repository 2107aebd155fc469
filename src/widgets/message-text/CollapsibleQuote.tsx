/*
 * Cuts a quote to a fixed height and offers a button when something is hidden by that. The height
 * is measured from the drawn words, and two states decide the look: whether the quote is long, and
 * whether the user has opened it. Measuring goes on while the quote is on the page, so the button
 * comes and goes with the width and the size of the letters.
 */
import { ChevronDown } from "lucide-react";
import { type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

/**
 * Goes with the class max-h-24 below: 6rem, which is 96 pixels at a root size of 16. Change both
 * together, or the button no longer matches what is cut.
 */
const collapsedPx = 96;

/** Quoted words; a long quote is cut until somebody wants to read it. */
export function CollapsibleQuote({ children }: { children: ReactNode }) {
  const content = useRef<HTMLSpanElement>(null);
  const [isLong, setLong] = useState(false);
  const [isExpanded, setExpanded] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words have another height
  useLayoutEffect(() => {
    const words = content.current;
    if (!words) return;
    // The scroll height counts the hidden part too, so the result is the same for an open and a
    // cut quote. At 96 pixels nothing is hidden and there is no button; at 97 there is.
    const measure = () => setLong(words.scrollHeight > collapsedPx);
    // Runs in a layout effect, before the browser paints, so a long quote doesn't show for a frame
    // without its button.
    measure();
    // So have the same words in a narrower window, or in larger letters.
    const observer = new ResizeObserver(measure);
    observer.observe(words);
    return () => observer.disconnect();
  }, [children]);
  const toggle = (event: MouseEvent) => {
    // Opening a quote isn't a press on what surrounds it.
    event.stopPropagation();
    setExpanded(!isExpanded);
  };
  const isCut = isLong && !isExpanded;
  return (
    <span className="relative my-1 block overflow-hidden rounded-sm bg-foreground/5 before:absolute before:inset-y-0 before:left-0 before:w-[3px] before:bg-primary-text">
      <span
        ref={content}
        className={cn(
          "block px-3 py-1.5",
          !isExpanded && "max-h-24 overflow-hidden",
          isCut && "[mask-image:linear-gradient(#000_60%,transparent)]",
        )}
      >
        {children}
      </span>
      {isLong && (
        <button
          type="button"
          aria-label="toggle quote"
          aria-expanded={isExpanded}
          onClick={toggle}
          className={cn(
            "absolute right-1.5 bottom-1.5 grid size-5 place-items-center rounded-full bg-primary-soft text-primary-soft-foreground",
            focusRing,
          )}
        >
          <ChevronDown
            className={cn("size-3.5 transition-transform", isExpanded && "rotate-180")}
          />
        </button>
      )}
    </span>
  );
}
