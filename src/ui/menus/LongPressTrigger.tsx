import { Slot } from "radix-ui";
import { type MouseEvent, type PointerEvent, type ReactNode, useContext, useRef } from "react";
import { cn } from "@/ui/cn";
import { useHold } from "./hold";
import { ContextMenuSheetContext } from "./use-menu-root";

const holdMs = 500;
/** A finger never rests quite still. */
const tolerancePx = 10;

type LongPressTriggerProps = { className?: string; children: ReactNode };

/** Makes its single child element open the sheet of its `ContextMenu` by a long press. */
export function LongPressTrigger({ className, children }: LongPressTriggerProps) {
  const { setOpen } = useContext(ContextMenuSheetContext);
  const hold = useHold(holdMs, () => setOpen(true));
  const start = useRef({ x: 0, y: 0 });
  return (
    <Slot.Root
      data-slot="context-menu-trigger"
      className={cn("select-none [-webkit-touch-callout:none]", className)}
      onContextMenu={(event: MouseEvent) => {
        event.preventDefault();
        hold.cancel();
        setOpen(true);
      }}
      onPointerDown={(event: PointerEvent) => {
        // Events of a dialog that the element has opened arrive here too.
        const isInside = event.currentTarget.contains(event.target as Node);
        if (event.pointerType === "mouse" || !isInside) return;
        start.current = { x: event.clientX, y: event.clientY };
        hold.start();
      }}
      onPointerMove={(event: PointerEvent) => {
        const { x, y } = start.current;
        const moved = Math.max(Math.abs(event.clientX - x), Math.abs(event.clientY - y));
        if (moved > tolerancePx) hold.cancel();
      }}
      onPointerUp={hold.cancel}
      onPointerCancel={hold.cancel}
    >
      {children}
    </Slot.Root>
  );
}
