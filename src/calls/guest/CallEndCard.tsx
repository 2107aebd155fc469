import { Clock, PhoneOff } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";

const ends = {
  left: {
    Icon: PhoneOff,
    title: "ulmera.calls.guest.leftTitle",
    way: { hint: "ulmera.calls.guest.leftHint", back: "ulmera.calls.guest.rejoin" },
  },
  // The call lets nobody in again who was taken out of it.
  removed: { Icon: PhoneOff, title: "ulmera.calls.moderation.kicked", way: null },
  expired: {
    Icon: Clock,
    title: "ulmera.calls.guest.expiredTitle",
    way: { hint: "ulmera.calls.guest.expiredHint", back: "ulmera.calls.guest.join" },
  },
} as const;

type Props = { how: keyof typeof ends; onBack: () => void };

/** A guest is out of the call. Unless a moderator saw to it, they may come back. */
export function CallEndCard({ how, onBack }: Props) {
  const translate = useTranslate();
  const { Icon, title, way } = ends[how];
  return (
    <div role="status" className="flex flex-col items-center text-balance text-center">
      <span className="grid size-16 place-items-center rounded-full bg-tint-hover text-muted-foreground">
        <Icon aria-hidden="true" className="size-6" />
      </span>
      <h1 className="mt-4 font-bold font-title text-xl tracking-[-0.02em]">{translate(title)}</h1>
      {way && (
        <>
          <p className="mt-1 text-muted-foreground text-sm">{translate(way.hint)}</p>
          <Button size="lg" onClick={onBack} className="mt-5 w-full">
            {translate(way.back)}
          </Button>
        </>
      )}
    </div>
  );
}
