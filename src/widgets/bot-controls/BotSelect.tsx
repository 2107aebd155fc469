import type { Message_Component_Select_Option } from "@proto/ulmera/v1/domain/timeline_pb";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Select, SelectContent, SelectItem, SelectTrigger } from "@/ui/controls/Select";
import { Spinner } from "@/ui/controls/Spinner";
import { BOT_BUTTON_CLASS } from "./bot-button";

type Props = {
  options: readonly Message_Component_Select_Option[];
  placeholder: string;
  /** What was picked last. */
  value: string | undefined;
  isDisabled: boolean;
  isPending: boolean;
  onPick: (value: string) => void;
};

/** One of a bot's choices. */
export function BotSelect({ options, placeholder, value, isDisabled, isPending, onPick }: Props) {
  const translate = useTranslate();
  const [isOpen, setOpen] = useState(false);
  const picked = options.find((option) => option.value === value);
  const words = picked?.label || placeholder || translate("ulmera.bots.selectPlaceholder");
  return (
    <Select
      open={isOpen}
      onOpenChange={setOpen}
      // None is chosen for the list: the same one may be sent again.
      value=""
      disabled={isDisabled}
      onValueChange={(next) => {
        if (next) onPick(next);
      }}
    >
      <SelectTrigger
        size="sm"
        aria-label={words}
        aria-busy={isPending || undefined}
        className={cn(BOT_BUTTON_CLASS, "justify-between font-normal inset-ring-0")}
      >
        {isPending ? <Spinner /> : <span>{words}</span>}
      </SelectTrigger>
      {/* Hundreds of messages may stand in a list: nobody needs the options of closed ones. */}
      {isOpen && (
        <SelectContent position="popper" align="start">
          {options.map(
            (option) =>
              // Nothing can be sent for one without a value.
              option.value && (
                <SelectItem
                  key={option.value}
                  value={option.value}
                  className="min-h-10 py-1.5 text-sm"
                >
                  {option.label}
                </SelectItem>
              ),
          )}
        </SelectContent>
      )}
    </Select>
  );
}
