import "./actions.css";
import { Slot as Child } from "radix-ui";
import { type MouseEvent, type PointerEvent, useRef, useState } from "react";
import type { MessageBubbleProps, MessageMenuProps } from "@/shell/slots/message-bubble";
import { ContextMenu, ContextMenuTrigger } from "@/ui/menus/ContextMenu";
import { type ContextTarget, captureContextTarget } from "./context-target";
import { MenuContent } from "./MenuContent";
import { type MenuEntry, menuEntries } from "./menu-entries";
import { menuFacts } from "./menu-facts";
import { type Reactors, ReactorsPopover } from "./ReactorsPopover";
import { reactorsOf } from "./reactors";

/** A message whose menu is open, or was until a moment ago. */
type Opened = {
  readonly bubble: MessageBubbleProps;
  readonly target: ContextTarget;
  readonly entries: readonly MenuEntry[];
  readonly element: Element;
};

/** The right button leaves the focus where the user writes, and the selection as it is. */
function keepFocus(event: MouseEvent): void {
  if (event.button === 2) event.preventDefault();
}

/** The menu of all messages of a list. On a reaction it says who chose it. */
export function MessageMenu({ messageAt, children }: MessageMenuProps) {
  const pressed = useRef<Element | null>(null);
  const [opened, setOpened] = useState<Opened | null>(null);
  const [reactors, setReactors] = useState<Reactors | null>(null);
  const [open, setOpen] = useState<"menu" | "reactors" | null>(null);

  const openAt = (element: Element | null) => {
    const bubble = element && messageAt(element);
    if (!element || !bubble) return;
    const pill = element.closest<HTMLElement>("[data-reaction]");
    if (pill) {
      const { timelineId } = bubble.target;
      const emoji = pill.dataset.reaction ?? "";
      const userIds = reactorsOf({ timelineId, msgId: bubble.row.msgId }, emoji);
      setReactors({ emoji, userIds, pill });
      setOpen("reactors");
      return;
    }
    const target = captureContextTarget(element);
    const entries = menuEntries(menuFacts(bubble, target));
    if (entries.length === 0) return;
    setOpened({ bubble, target, entries, element });
    setOpen("menu");
  };
  const close = () => setOpen(null);

  const takeNote = (event: MouseEvent | PointerEvent) => {
    pressed.current = event.target as Element;
    // Beside the messages the browser's own menu opens.
    if (event.type === "contextmenu" && !messageAt(pressed.current)) event.stopPropagation();
  };
  return (
    <>
      <ContextMenu
        open={open === "menu"}
        onOpenChange={(next) => (next ? openAt(pressed.current) : close())}
      >
        <ContextMenuTrigger className="select-auto">
          <Child.Root
            onContextMenuCapture={takeNote}
            onPointerDownCapture={takeNote}
            onMouseDown={keepFocus}
          >
            {children}
          </Child.Root>
        </ContextMenuTrigger>
        {opened && (
          <MenuContent
            {...opened}
            // What is on its way may have arrived since.
            current={() => messageAt(opened.element) ?? opened.bubble}
            close={close}
          />
        )}
      </ContextMenu>
      {reactors && (
        <ReactorsPopover reactors={reactors} isOpen={open === "reactors"} close={close} />
      )}
    </>
  );
}
