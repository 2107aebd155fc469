import { Check } from "lucide-react";
import { cn } from "@/ui/cn";

type Props = {
  isOn: boolean;
  /** Several can be on at once. */
  isSquare?: boolean;
  /** Without an edge while it is off: it only says what was chosen. */
  isBare?: boolean;
};

/** The box or circle before something that can be chosen or done. */
export const ChoiceMark = ({ isOn, isSquare = false, isBare = false }: Props) => (
  <span
    aria-hidden="true"
    className={cn(
      "grid shrink-0 place-items-center transition-colors",
      isBare ? "size-4" : "size-5",
      isSquare ? "rounded-[4px]" : "rounded-full",
      isOn
        ? "in-data-[look=own]:bg-primary-text bg-primary in-data-[look=own]:text-[hsl(var(--bubble-own))] text-primary-foreground"
        : !isBare && "inset-ring-[1.5px] inset-ring-foreground/35",
    )}
  >
    {isOn && <Check className={cn("stroke-3", isBare ? "size-3" : "size-3.5")} />}
  </span>
);
