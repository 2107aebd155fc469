/*
 * Renders a cmdk row that can end in a tick or in a key hint. Both claim the right end, so the row
 * hides its tick as soon as it holds a shortcut.
 */
import { Command } from "cmdk";
import { Check } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";

/**
 * checked is separate from cmdk's data-selected, which marks the row that the arrow keys or
 * pointer are on.
 */
type Props = ComponentProps<typeof Command.Item> & { checked?: boolean };

/** A row of a searchable list. */
export function CommandItem({ checked = false, className, children, ...props }: Props) {
  // An unchecked tick is only transparent and keeps its width, so checking a row doesn't shift its
  // content.
  return (
    <Command.Item
      data-slot="command-item"
      data-checked={checked}
      className={cn(
        "group/item flex min-h-10 cursor-pointer select-none items-center gap-3 rounded-sm px-2.5 text-sm outline-hidden in-[[role=dialog]]:rounded-lg data-[disabled=true]:pointer-events-none data-[selected=true]:bg-muted data-[disabled=true]:opacity-50",
        "[&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:stroke-2",
        className,
      )}
      {...props}
    >
      {children}
      <Check
        aria-hidden="true"
        className="ml-auto text-primary-text opacity-0 group-has-data-[slot=command-shortcut]/item:hidden group-data-[checked=true]/item:opacity-100"
      />
    </Command.Item>
  );
}

/** The keys that do the same as the row; stands at its end. */
export function CommandShortcut({ className, ...props }: ComponentProps<"span">) {
  // The row looks for this data-slot; under another value the tick would take up room beside the
  // keys.
  return (
    <span
      data-slot="command-shortcut"
      className={cn("ml-auto text-muted-foreground text-xs", className)}
      {...props}
    />
  );
}
