import { raisedHandsStore } from "@/derived/calls/raised-hands";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import { useIsMuted, useIsSending, useIsSpeaking } from "@/media/use-media-room";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { usePerson } from "./use-person";

type Props = { participant: MediaParticipant; onPress: () => void };

/**
 * The tile for the keyboard and for those who don't see it: says what its edge and marks show. The
 * pointer goes through it; the context menu opens from it, too.
 */
export function TileButton({ participant, onPress }: Props) {
  const translate = useTranslate();
  const { name } = usePerson(participant);
  const state = {
    speaking: useIsSpeaking(participant),
    muted: useIsMuted(participant),
    sharing: useIsSending(participant, "screen_share"),
    handRaised: useRow(raisedHandsStore, participant.identity) === true,
  };
  const facts = Object.entries(state).flatMap(([fact, isSo]) =>
    isSo ? translate(`ulmera.calls.tile.${fact as keyof typeof state}`) : [],
  );
  return (
    <button
      type="button"
      aria-label={[name, ...facts].join(", ")}
      onClick={onPress}
      className={cn("pointer-events-none absolute inset-0 rounded-[inherit]", focusRing)}
    />
  );
}
