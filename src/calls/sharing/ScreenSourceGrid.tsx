/*
 * Lays out what can be shared as a grid of toggle buttons, each with a picture and a name. The
 * choice is held by the parent: a click only reports the id through onSelect, and a card looks
 * pressed once selectedId comes back equal to its source's id. The highlight is styled from
 * aria-pressed, so what is announced and what is seen stay the same.
 */
import type { ScreenSource } from "@/lib/desktop-channels";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

type GridProps = {
  sources: readonly ScreenSource[];
  /**
   * Null, or an id that isn't among the sources, leaves every card unpressed.
   */
  selectedId: string | null;
  onSelect: (id: string) => void;
  emptyLabel: string;
};

export function ScreenSourceGrid({ sources, selectedId, onSelect, emptyLabel }: GridProps) {
  if (sources.length === 0) {
    return <p className="m-auto text-muted-foreground">{emptyLabel}</p>;
  }
  return (
    <div className="grid grid-cols-2 gap-x-5 gap-y-3 lg:grid-cols-3">
      {sources.map((source) => (
        <ScreenSourceCard
          key={source.id}
          source={source}
          selected={source.id === selectedId}
          onSelect={() => onSelect(source.id)}
        />
      ))}
    </div>
  );
}

type CardProps = { source: ScreenSource; selected: boolean; onSelect: () => void };

/** A window or a screen as it looks now. */
export function ScreenSourceCard({ source, selected, onSelect }: CardProps) {
  // The image has an empty alt because the name below it already labels the button.
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onSelect}
      className={cn("group grid min-w-0 gap-1.5 rounded-xl text-center", focusRing)}
    >
      <span className="relative block aspect-video overflow-hidden rounded-xl bg-overlay/40 group-aria-pressed:shadow-[0_0_0_2px_hsl(var(--popover)),0_0_0_4px_hsl(var(--primary-text))]">
        <img src={source.thumbnail} alt="" draggable={false} className="size-full object-contain" />
        <span className="absolute inset-0 rounded-[inherit] shadow-[inset_0_0_0_1px_hsl(var(--foreground)/0.08)]" />
      </span>
      <span className="truncate px-2 font-semibold text-sm group-aria-pressed:text-primary-text">
        {source.name}
      </span>
    </button>
  );
}
