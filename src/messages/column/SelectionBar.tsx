/*
 * Draws the strip that stands while messages are selected: a cancel button, the number selected,
 * and the actions on them. The selection itself lives with the caller, which passes the count and
 * gets every press back through a callback. Forward is drawn only when its callback is given,
 * while delete is there in any case.
 */
import { Forward, Trash2, X } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { HeaderStripRow } from "@/widgets/header-strip/HeaderStripRow";

type Props = {
  /**
   * At 0 forward and delete are disabled, but cancel still works, so the user can leave an empty
   * selection.
   */
  count: number;
  onClear: () => void;
  onDelete: () => void;
  /** Absent where nothing may leave the chat. */
  onForward?: () => void;
};

/** What can be done with the selected messages. */
export function SelectionBar({ count, onClear, onDelete, onForward }: Props) {
  const translate = useTranslate();
  return (
    <HeaderStripRow
      className="h-12 pr-2 pl-2"
      icon={
        <IconButton
          size="sm"
          icon={<X />}
          title={translate("ulmera.middle.selection.cancelSelection")}
          onClick={onClear}
        />
      }
      content={
        <b role="status" className="truncate font-semibold tabular-nums">
          {translate("ulmera.middle.selection.selectedCount", { count })}
        </b>
      }
      controls={
        <>
          {onForward && (
            <BarButton
              icon={<Forward />}
              label={translate("ulmera.middle.selection.forward")}
              disabled={count === 0}
              onClick={onForward}
            />
          )}
          <BarButton
            icon={<Trash2 />}
            label={translate("ulmera.middle.selection.delete")}
            disabled={count === 0}
            onClick={onDelete}
            className="text-destructive-text"
          />
        </>
      }
    />
  );
}

type ButtonProps = {
  icon: ReactNode;
  /**
   * Used twice: as the visible text, and as the accessible name that remains when a narrow screen
   * hides that text.
   */
  label: string;
  disabled: boolean;
  onClick: () => void;
  className?: string;
};

/** On a phone the icon alone has room. */
function BarButton({ icon, label, className, ...props }: ButtonProps) {
  // `label` and `className` are taken out before the spread, so it carries just `disabled` and
  // `onClick` and can't overwrite the merged classes.
  return (
    <Button
      variant="ghost"
      size="sm"
      aria-label={label}
      className={cn("shrink-0", className)}
      {...props}
    >
      {icon}
      <span className="max-sm:hidden">{label}</span>
    </Button>
  );
}
