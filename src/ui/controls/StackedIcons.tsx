import { AnimatePresence } from "motion/react";
import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { Passing } from "../Passing";

type Props = {
  items: readonly { key: string; icon: ReactNode }[];
  /** They move apart while the pointer is over the `group` around them. */
  spreadOnHover?: boolean;
  className?: string;
};

/** Icons in little room: each lies partly under the one before. */
export function StackedIcons({ items, spreadOnHover = false, className }: Props) {
  return (
    <span
      data-slot="stacked-icons"
      className={cn("isolate inline-flex shrink-0 items-center", className)}
    >
      <AnimatePresence initial={false}>
        {items.map(({ key, icon }, index) => (
          <Passing
            key={key}
            as="span"
            from={{ opacity: 0, transform: "scale(0.6)" }}
            ms={150}
            style={{ zIndex: items.length - index }}
            className={cn(
              // The surface beneath shows around an icon and through it, not its neighbour.
              "relative inline-flex rounded-md bg-(--on) shadow-[0_0_0_2px_var(--on)] transition-[margin] duration-200 not-first:-ml-1.5 motion-reduce:transition-none",
              spreadOnHover && "not-first:group-hover:ml-1",
            )}
          >
            {icon}
          </Passing>
        ))}
      </AnimatePresence>
    </span>
  );
}
