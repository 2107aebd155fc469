import type { ReactNode } from "react";

type Action = {
  kind: "action";
  icon?: ReactNode;
  label: string;
  onSelect: () => void;
  destructive?: boolean;
  disabled?: boolean;
  /** Choosing it leaves the menu open. */
  keepOpen?: boolean;
  /** At the end of the row: a shortcut, a badge. */
  trailing?: ReactNode;
};

type Check = {
  kind: "check";
  label: string;
  checked: boolean;
  keepOpen?: boolean;
  onSelect: () => void;
};

/** A submenu in a popup, a titled section in a sheet. */
type Group = { kind: "group"; icon?: ReactNode; label: string; items: readonly ActionMenuItem[] };

type Label = { kind: "label"; label: string };

type Separator = { kind: "separator" };

/** Free content, such as a volume slider. */
type Custom = { kind: "custom"; render: ReactNode };

/** One entry of a menu that is written as a list. */
export type ActionMenuItem = Action | Check | Group | Label | Separator | Custom;
