import { AnimatePresence } from "motion/react";
import { type ReactNode, useRef, useState } from "react";
import { clamp } from "@/lib/clamp";
import { cn } from "@/ui/cn";
import { Passing } from "@/ui/Passing";
import { ResizeEdge } from "@/ui/ResizeEdge";

const RIGHT_PANEL_TWEEN = { ms: 250, easing: "cubic-bezier(0.32, 0.72, 0, 1)" } as const;
const beyondEdge = "translateX(100%)";

type Props = {
  open: boolean;
  width?: number;
  minWidth?: number;
  maxWidth?: number;
  /** Called with every width on the way, once a frame. */
  onResize?: (px: number) => void;
  /** Lies over the chat, as wide as it: there is no room beside it. */
  covers?: boolean;
  children: ReactNode;
};

/**
 * A panel that opens from the right edge. What it shows stays until it is closed. The chat beside it
 * has its room at once, and the panel moves over what is free: at every other width on the way each
 * message would break its lines anew.
 */
export function ResizableRightPanel({
  open,
  width = 420,
  minWidth = 320,
  maxWidth = 680,
  onResize,
  covers = false,
  children,
}: Props) {
  const panel = useRef<HTMLDivElement>(null);
  const [isDragged, setDragged] = useState(false);
  const size = covers ? "100%" : width;
  return (
    <>
      {open && !covers && <div className="-mr-(--island-pad) shrink-0" style={{ width }} />}
      <AnimatePresence initial={false}>
        {open && (
          <Passing
            as="aside"
            ref={panel}
            from={covers ? { transform: beyondEdge } : { width: 0 }}
            {...RIGHT_PANEL_TWEEN}
            style={{ width: size }}
            className={cn(
              "absolute top-(--titlebar-h) right-0 z-(--level-float) overflow-clip bg-background",
              covers ? "bottom-0" : "bottom-(--island-pad)",
              // Pictures of people are cut out of what they lie on.
              "[--chat-background:var(--background)]",
              // Light themes give the page nearly the colour of others' bubbles.
              "not-dark:[--bubble-other:var(--island)]",
              !isDragged &&
                "transition-[width] duration-(--dur-panel) ease-slide motion-reduce:transition-none",
            )}
          >
            {/* As wide as it will be: it is uncovered, not squeezed. */}
            <Passing
              from={covers ? {} : { transform: beyondEdge }}
              {...RIGHT_PANEL_TWEEN}
              style={{ width: size }}
              className="flex h-full flex-col"
            >
              {children}
            </Passing>
            {onResize && !covers && (
              <ResizeEdge
                target={panel}
                side="left"
                clamp={(px) => clamp(px, minWidth, maxWidth)}
                onResizing={(px) => {
                  setDragged(true);
                  onResize(px);
                }}
                onResized={(px) => {
                  setDragged(false);
                  onResize(px);
                }}
              />
            )}
          </Passing>
        )}
      </AnimatePresence>
    </>
  );
}
