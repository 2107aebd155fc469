import { Clock, PhoneOff } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";

const ends = {
  left: { Icon: PhoneOff, title: "leftTitle", hint: "leftHint", back: "rejoin" },
  expired: { Icon: Clock, title: "expiredTitle", hint: "expiredHint", back: "join" },
} as const;

type Props = { how: keyof typeof ends; onBack: () => void };

/** A guest is out of the call, and may come back. */
export function CallEndCard({ how, onBack }: Props) {
  const translate = useTranslate();
  const { Icon, title, hint, back } = ends[how];
  return (
    <div role="status" className="flex flex-col items-center text-balance text-center">
      <span className="grid size-16 place-items-center rounded-full bg-tint-hover text-muted-foreground">
        <Icon aria-hidden="true" className="size-6" />
      </span>
      <h1 className="mt-4 font-bold font-title text-xl tracking-[-0.02em]">
        {translate(`ulmera.calls.guest.${title}`)}
      </h1>
      <p className="mt-1 text-muted-foreground text-sm">
        {translate(`ulmera.calls.guest.${hint}`)}
      </p>
      <Button size="lg" onClick={onBack} className="mt-5 w-full">
        {translate(`ulmera.calls.guest.${back}`)}
      </Button>
    </div>
  );
}
