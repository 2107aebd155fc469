import { createContext, useState } from "react";
import { useHistoryLayer } from "../history/use-history-layer";
import { useWindowSizeClass } from "../overlays/window-size-class";

export type MenuRootProps = {
  /** Without it the menu keeps its own state. */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
};

/** What a menu tells its parts. */
type SheetState = { isSheet: boolean; setOpen: (open: boolean) => void };

const popup: SheetState = { isSheet: false, setOpen: () => {} };
export const DropdownSheetContext = createContext(popup);
export const ContextMenuSheetContext = createContext({ ...popup, isOpen: false });

/**
 * The state of an overlay that is a popup, or a bottom sheet in a compact window. The form is
 * chosen when it opens: turning the phone must not throw away what was typed into a popover.
 */
export function useMenuRoot({ open, onOpenChange }: MenuRootProps) {
  const isCompact = useWindowSizeClass() === "compact";
  const [ownOpen, setOwnOpen] = useState(false);
  const [isSheet, setIsSheet] = useState(isCompact);
  const isOpen = open ?? ownOpen;
  if (!isOpen && isSheet !== isCompact) setIsSheet(isCompact);
  const setOpen = (next: boolean) => {
    setOwnOpen(next);
    onOpenChange?.(next);
  };
  useHistoryLayer(isSheet && isOpen, () => setOpen(false), "dialog");
  return { isSheet, isOpen, setOpen };
}
