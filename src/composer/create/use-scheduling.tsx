import { type MouseEvent, useState } from "react";
import { useHold } from "@/ui/menus/hold";
import { SchedulePickerGate } from "./gates";

const holdMs = 450;

/** Lets a message be sent later: by a right click on the button that sends it, or a long press. */
export function useScheduling(isOffered: boolean, onPick: (sendAtMs: number) => void) {
  const [isOpen, setOpen] = useState(false);
  const hold = useHold(holdMs, () => setOpen(true));
  const handlers = {
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault();
      // Around the composer other menus wait.
      event.stopPropagation();
      setOpen(true);
    },
    onTouchStart: hold.start,
    onTouchMove: hold.cancel,
    onTouchEnd: hold.cancel,
    onTouchCancel: hold.cancel,
  };
  return {
    /** For the button that sends. */
    handlers: isOffered ? handlers : undefined,
    picker: <SchedulePickerGate open={isOpen} onOpenChange={setOpen} onPick={onPick} />,
  };
}
