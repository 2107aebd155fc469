import type { ReactNode } from "react";
import { IconButton } from "@/ui/controls/IconButton";

type Props = {
  icon: ReactNode;
  title: string;
  /** Set for tools that are switched on and off. */
  active?: boolean;
  onClick: () => void;
};

/** A tool of the image editors. */
export function CropToolButton({ icon, title, active, onClick }: Props) {
  return (
    <IconButton
      icon={icon}
      title={title}
      active={active}
      aria-pressed={active}
      shape="lg"
      className="size-9"
      onClick={onClick}
    />
  );
}
