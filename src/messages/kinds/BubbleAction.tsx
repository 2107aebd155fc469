import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

type Props = {
  onClick: () => void;
  disabled?: boolean;
  isDestructive?: boolean;
  children: ReactNode;
};

/** What can be done with a poll or a list: text at its foot. */
export const BubbleAction = ({ isDestructive = false, children, ...button }: Props) => (
  <button
    type="button"
    {...button}
    className={cn(
      "touchable relative rounded-sm font-semibold hover:underline disabled:no-underline disabled:opacity-50",
      isDestructive ? "text-destructive-text" : "text-primary-text",
      focusRing,
    )}
  >
    {children}
  </button>
);
