import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { Button } from "@/ui/controls/Button";
import { IconTile } from "@/ui/controls/IconTile";

type Props = {
  title: string;
  icon: ReactNode;
  /**
   * Shown as given. It may be larger than the number of children drawn, when a block cuts its
   * list.
   */
  count: number;
  /** Somebody waits for the user. */
  isUrgent?: boolean;
  /**
   * May be false, which React doesn't draw, so callers can pass a condition directly. A long title
   * is truncated to leave it room.
   */
  action?: ReactNode;
  className?: string;
  children: ReactNode;
};

/** A card of the first page. */
export const HubBlockCard = ({
  title,
  icon,
  count,
  isUrgent = false,
  action,
  className,
  children,
}: Props) => (
  <section
    aria-label={title}
    className={cn(
      "@container relative rounded-2xl bg-card p-3 [--on:hsl(var(--card))] inset-ring-1",
      isUrgent ? "inset-ring-accent/26" : "inset-ring-foreground/8",
      className,
    )}
  >
    <header className="mb-2 flex h-8 items-center gap-2.5">
      <h3 className="flex min-w-0 flex-1 items-center gap-2.5 font-bold font-title text-[0.9375rem]">
        <IconTile icon={icon} size="sm" variant={isUrgent ? "accent" : "muted"} />
        <span className="truncate">{title}</span>
        <CountBadge count={count} variant={isUrgent ? "accent" : "quiet"} />
      </h3>
      {action}
    </header>
    {children}
  </section>
);

/** Leads from a card to the whole of what it shows a part of. */
export const HubChipButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <Button
    variant="ghost"
    size="xs"
    onClick={onClick}
    className="-mr-1 gap-0.5 pr-1 pl-2 font-sans text-primary-text"
  >
    {label}
    <ChevronRight />
  </Button>
);
