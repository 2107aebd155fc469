/*
 * Wraps its children in a scrolling box and lays a fade with a button over an end beyond which
 * there is more. Scrolling and changes of size lead to the same measuring function, whose two
 * flags decide what is drawn and when the caller hears that the top is reached. The caller owns
 * the ref of the scrolling element, so it can read and move the position too.
 */
import { ChevronDown, ChevronUp } from "lucide-react";
import {
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { smoothScroll } from "@/ui/stillness";

type Props = {
  /** The element that scrolls. */
  list: RefObject<HTMLDivElement | null>;
  className?: string;
  /** Stands at the top in place of the way up. */
  topNotice?: ReactNode;
  onTopReached?: () => void;
  children: ReactNode;
};

/**
 * Slack for fractional positions: at scrollTop 399.5 in a box of 200px with 600px of content,
 * 599.5 isn't below 598, so the end counts as reached.
 */
const edgePx = 2;
/**
 * Less than a whole page, so that some of what was read stays in view: a box of 500px moves by
 * 400px.
 */
const pagePart = 0.8;

/** A list that fades where it goes on. */
export function ScrollFadeArea({ list, className, topNotice, onTopReached, children }: Props) {
  const translate = useTranslate();
  const content = useRef<HTMLDivElement>(null);
  const [{ isScrolled, hasMore }, setEnds] = useState({ isScrolled: false, hasMore: false });

  const look = useCallback(() => {
    const box = list.current;
    if (!box) return;
    const isScrolled = box.scrollTop > edgePx;
    const hasMore = box.scrollTop + box.clientHeight < box.scrollHeight - edgePx;
    // Scroll events come often. Giving back the same object lets React leave out the render while
    // neither flag changes.
    setEnds((last) =>
      last.isScrolled === isScrolled && last.hasMore === hasMore ? last : { isScrolled, hasMore },
    );
  }, [list]);

  // Measures before the paint, so the fades don't come a frame late. The content is observed
  // beside the box, because rows that come or go change scrollHeight without a scroll event and
  // without resizing the box.
  useLayoutEffect(() => {
    look();
    const observer = new ResizeObserver(look);
    for (const element of [list.current, content.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, [look, list]);

  // Also runs after mounting, as the flag begins as false, and again when the callback changes
  // while the list is at its top. The callback must bear being called with nothing to do.
  useEffect(() => {
    if (!isScrolled) onTopReached?.();
  }, [isScrolled, onTopReached]);

  const scroll = (direction: 1 | -1) => {
    const box = list.current;
    box?.scrollBy({ top: direction * box.clientHeight * pagePart, behavior: smoothScroll() });
  };
  return (
    <div className={cn("relative flex min-h-0 flex-col", className)}>
      <div ref={list} onScroll={look} className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
        <div ref={content}>{children}</div>
      </div>
      {isScrolled &&
        (topNotice || (
          <Fade
            edge="top"
            label={translate("ulmera.hub.home.scrollUp")}
            onClick={() => scroll(-1)}
          />
        ))}
      {hasMore && (
        <Fade
          edge="bottom"
          label={translate("ulmera.hub.home.scrollDown")}
          onClick={() => scroll(1)}
        />
      )}
    </div>
  );
}

type FadeProps = { edge: "top" | "bottom"; label: string; onClick: () => void };

/**
 * The fade lets presses through to the rows under it; its button alone takes them.
 */
const Fade = ({ edge, label, onClick }: FadeProps) => (
  <div
    className={cn(
      "pointer-events-none absolute inset-x-0 flex h-16 justify-center from-25% from-chat-background to-transparent",
      edge === "top"
        ? "top-0 items-start bg-linear-to-b pt-1"
        : "bottom-0 items-end bg-linear-to-t pb-2",
    )}
  >
    <button
      type="button"
      aria-label={label}
      onClick={onClick}
      className={cn(
        "pointer-events-auto grid size-7 place-items-center rounded-full bg-island text-muted-foreground inset-ring-1 inset-ring-foreground/8 hover:text-foreground pointer-coarse:size-10",
        focusRing,
      )}
    >
      {edge === "top" ? <ChevronUp className="size-4" /> : <ChevronDown className="size-4" />}
    </button>
  </div>
);
