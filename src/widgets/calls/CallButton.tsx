import { Phone, PhoneOff } from "lucide-react";
import type { MouseEvent } from "react";
import { useTranslate } from "@/i18n/i18n";
import { joinCall, leaveCall } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";

type Props = {
  chatId: string;
  isJoined: boolean;
  /** The one place that stands out; the same call further down has a quieter button. */
  isMain?: boolean;
  className?: string;
};

/** Gets the user into a call, or out of it. Nothing while there is nobody who does that. */
export function CallButton({ chatId, isJoined, isMain = false, className }: Props) {
  const translate = useTranslate();
  const press = useTaken(isJoined ? leaveCall : joinCall);
  if (!press) return null;
  const texts = isMain
    ? { join: "ulmera.middle.header.joinCall", leave: "ulmera.middle.header.leaveCall" }
    : { join: "ulmera.hub.activity.join", leave: "ulmera.hub.activity.leave" };
  const onClick = (event: MouseEvent) => {
    event.stopPropagation();
    press({ chatId });
  };
  const Icon = isJoined ? PhoneOff : Phone;
  return (
    <Button
      variant={isJoined ? "destructive" : "success"}
      size={isMain ? "sm" : "xs"}
      onClick={onClick}
      className={cn(!isMain && !isJoined && "bg-success-soft text-success-text", className)}
    >
      {isMain && <Icon className="max-sm:@min-[20rem]:hidden" />}
      {/* On a narrow phone the words would leave none to what the strip says. */}
      <span className={isMain ? "@max-[20rem]:sr-only" : undefined}>
        {translate((isJoined ? texts.leave : texts.join) as "ulmera.hub.activity.join")}
      </span>
    </Button>
  );
}
