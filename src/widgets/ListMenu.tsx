import { type ReactNode, type SyntheticEvent, useRef, useState } from "react";
import { useDerived } from "@/lib/store/hooks";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { useStillShown } from "@/ui/overlays/use-still-shown";

export type MenuOfRow = { readonly title: string; readonly items: readonly ActionMenuItem[] };

type Props = {
  /**
   * Worked out from stores for the row that was asked, and live while the menu is open. Null for a
   * row without a menu. The same function for as long as it answers the same.
   */
  menuOf: (key: string) => MenuOfRow | null;
  className?: string;
  children: ReactNode;
};

/** The row that an event comes from. */
const rowAt = ({ target }: SyntheticEvent): string | null =>
  (target as Element).closest<HTMLElement>("[data-left-peer-key]")?.dataset.leftPeerKey ?? null;

/**
 * One context menu for all rows inside, which are known by their `data-left-peer-key`. A menu for
 * each would cost more than the row.
 */
export function ListMenu({ menuOf, className, children }: Props) {
  const asked = useRef<string | null>(null);
  const [key, setKey] = useState<string | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  const menu = useDerived(() => (key === null ? null : menuOf(key)), [key, menuOf]);
  // Its row is gone, and what was offered there with it.
  if (isOpen && !menu) setIsOpen(false);
  const shown = useStillShown(menu);

  const aim = (event: SyntheticEvent) => {
    asked.current = rowAt(event);
  };
  const open = (isWanted: boolean) => {
    const hasMenu = asked.current !== null && menuOf(asked.current) !== null;
    if (isWanted && hasMenu) setKey(asked.current);
    setIsOpen(isWanted && hasMenu);
  };
  return (
    <ActionMenu
      mode="context"
      title={shown?.title}
      items={shown?.items ?? []}
      open={isOpen}
      onOpenChange={open}
      trigger={
        <div className={className} onPointerDownCapture={aim} onContextMenuCapture={aim}>
          {children}
        </div>
      }
    />
  );
}
