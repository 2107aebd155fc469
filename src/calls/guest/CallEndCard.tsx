/*
 * Tells a guest how their call ended and offers one button back. `ends` gives the icon and texts
 * for each ending, and `satisfies` makes the compiler ask for an entry when CallEnd gains another
 * name.
 */
import { Clock, PhoneOff } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import type { CallEnd } from "./guest-call";

/**
 * Leaving, being removed and losing the connection differ in the title alone.
 */
const rejoin = {
  Icon: PhoneOff,
  hint: "ulmera.calls.guest.leftHint",
  back: "ulmera.calls.guest.rejoin",
} as const;

/**
 * An expired guest is offered to join rather than rejoin: the stored session is gone by then, so
 * they come in as a new guest.
 */
const ends = {
  left: { ...rejoin, title: "ulmera.calls.guest.leftTitle" },
  removed: { ...rejoin, title: "ulmera.calls.moderation.kicked" },
  lost: { ...rejoin, title: "ulmera.calls.tile.connectionLost" },
  expired: {
    Icon: Clock,
    title: "ulmera.calls.guest.expiredTitle",
    hint: "ulmera.calls.guest.expiredHint",
    back: "ulmera.calls.guest.join",
  },
} as const satisfies Record<CallEnd, object>;

type Props = { how: CallEnd; onBack: () => void };

/** A guest is out of the call, and may come back. */
export function CallEndCard({ how, onBack }: Props) {
  const translate = useTranslate();
  const { Icon, title, hint, back } = ends[how];
  return (
    <div role="status" className="flex flex-col items-center text-balance text-center">
      <span className="grid size-16 place-items-center rounded-full bg-tint-hover text-muted-foreground">
        <Icon aria-hidden="true" className="size-6" />
      </span>
      <h1 className="mt-4 font-bold font-title text-xl tracking-[-0.02em]">{translate(title)}</h1>
      <p className="mt-1 text-muted-foreground text-sm">{translate(hint)}</p>
      <Button size="lg" onClick={onBack} className="mt-5 w-full">
        {translate(back)}
      </Button>
    </div>
  );
}
