import type { CSSProperties, ReactNode } from "react";
import { cn } from "@/ui/cn";
import { optionId } from "./list-keys";

type PickerRowProps = {
  index: number;
  isActive: boolean;
  leading: ReactNode;
  title: ReactNode;
  trailing?: string;
  /** Of a role's name, in the role's colour. */
  titleStyle?: CSSProperties;
  onSelect: () => void;
  onHover: () => void;
};

/** One proposal of a list over the composer. */
export function PickerRow(props: PickerRowProps) {
  const { index, isActive, leading, title, trailing, titleStyle, onSelect, onHover } = props;
  return (
    <button
      type="button"
      role="option"
      tabIndex={-1}
      id={optionId(index)}
      data-idx={index}
      aria-selected={isActive}
      className={cn(
        "flex h-11 w-full items-center gap-3 rounded-sm pr-3 pl-2 text-left text-sm [--on:hsl(var(--popover))]",
        isActive && "bg-tint-pressed",
      )}
      onClick={onSelect}
      // Not while the list scrolls under a pointer that rests.
      onMouseMove={isActive ? undefined : onHover}
    >
      {leading}
      <span className={cn("truncate font-semibold", titleStyle && "ink")} style={titleStyle}>
        {title}
      </span>
      {trailing && (
        <span className="ml-auto min-w-0 shrink-[2] truncate text-muted-foreground">
          {trailing}
        </span>
      )}
    </button>
  );
}
