/*
 * Draws one event as a list item with a tile, a title and a line below it. The wide button opens
 * the event; a second one, for saying whether the user goes, stands beside it, since buttons can't
 * be nested. The row keeps no state: texts, flags and handlers come from the caller, who must
 * redraw it after an answer.
 */
import { Calendar, Check, Repeat } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import { LiveDot } from "./LiveDot";

/**
 * Live wins over recurring: a repeating event that is on shows the dot and not the repeat icon.
 */
type TileProps = { live?: boolean; recurring: boolean };

export function EventTile({ live = false, recurring }: TileProps) {
  const Icon = recurring ? Repeat : Calendar;
  return (
    <span
      className={cn(
        "grid size-9 shrink-0 place-items-center rounded-lg text-muted-foreground",
        live ? "bg-success-soft" : "bg-tint-hover",
      )}
    >
      {live ? <LiveDot /> : <Icon aria-hidden="true" className="size-4 stroke-2" />}
    </span>
  );
}

type Props = TileProps & {
  title: string;
  /** When it takes place, and what else there is to say. */
  line: string;
  /**
   * Only mutes the title's colour. To keep a past event from being answered, the caller has to
   * leave out onToggleGoing.
   */
  isPast?: boolean;
  onOpen: () => void;
  /** Whether the user goes. Without it nobody asks. */
  isGoing?: boolean;
  /**
   * Its presence alone decides whether the button appears; isGoing then only sets the look, the
   * check mark and the pressed state.
   */
  onToggleGoing?: () => void;
};

/** An event among others of its chat. */
export function EventRow({ title, line, isPast, onOpen, isGoing, onToggleGoing, ...tile }: Props) {
  const translate = useTranslate();
  return (
    <li
      className={cn(
        "flex items-center gap-2 rounded-xl pr-2 hover:bg-tint-hover",
        tile.live && "bg-tint-rest",
      )}
    >
      <button
        type="button"
        onClick={onOpen}
        className={cn(
          "flex min-h-13.5 min-w-0 flex-1 items-center gap-3 rounded-xl pl-2 text-left",
          // Quieter, and still to be read.
          isPast && "text-muted-foreground",
          focusRing,
        )}
      >
        <EventTile {...tile} />
        <span className="min-w-0 flex-1">
          <span className="block truncate font-semibold text-sm">{title}</span>
          <span className="block truncate text-muted-foreground text-xs tabular-nums">{line}</span>
        </span>
      </button>
      {onToggleGoing && (
        <Button
          size="xs"
          variant={isGoing ? "soft" : "outline"}
          aria-pressed={isGoing}
          onClick={onToggleGoing}
        >
          {isGoing && <Check />}
          {translate("ulmera.events.going")}
        </Button>
      )}
    </li>
  );
}
