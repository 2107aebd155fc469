/*
 * Holds a list of rows in a portal on the body and keeps it right above its anchor, at the
 * anchor's width. One layout effect places it and follows changes of size, another scrolls the
 * active row into view. That one finds the row by its data-idx, so the children have to carry it.
 */
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { cn } from "@/ui/cn";
import { popupSurface } from "@/ui/menus/styles";

const PICKER_GAP_PX = 8;

type PickerPopupProps = {
  /** What the list stands above, as wide as it. */
  anchor: RefObject<HTMLElement | null>;
  activeIndex: number;
  /** The sign that opened it. */
  label: string;
  children: ReactNode;
};

/** A list over the composer. Pressing it leaves the focus in the input. */
export function PickerPopup({ anchor, activeIndex, label, children }: PickerPopupProps) {
  const list = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const [below, popup] = [anchor.current, list.current];
    if (!below || !popup) return;
    // Measured from the window's lower edge, so the list grows upwards. In a window 800 high with
    // the anchor's top at 700, bottom is 108px and the height at most 684px or 18rem, whichever is
    // less, which leaves 8px free at the top.
    const place = () => {
      const { left, top, width } = below.getBoundingClientRect();
      popup.style.left = `${left}px`;
      popup.style.width = `${width}px`;
      popup.style.bottom = `${window.innerHeight - top + PICKER_GAP_PX}px`;
      popup.style.maxHeight = `min(18rem, ${top - 2 * PICKER_GAP_PX}px)`;
    };
    place();
    // The anchor may change its height while the window doesn't, and the window its height while
    // the anchor doesn't, so both are watched.
    const observer = new ResizeObserver(place);
    observer.observe(below);
    window.addEventListener("resize", place);
    return () => {
      observer.disconnect();
      window.removeEventListener("resize", place);
    };
  }, [anchor]);

  useLayoutEffect(() => {
    list.current
      ?.querySelector(`[data-idx="${activeIndex}"]`)
      ?.scrollIntoView({ block: "nearest" });
  }, [activeIndex]);

  return createPortal(
    <div
      ref={list}
      role="listbox"
      tabIndex={-1}
      aria-label={label}
      data-state="open"
      className={cn(
        popupSurface,
        "popup-motion fixed z-(--level-popup) origin-bottom overflow-y-auto overscroll-contain p-1.5",
      )}
      onMouseDown={(event) => event.preventDefault()}
    >
      {children}
    </div>,
    document.body,
  );
}
