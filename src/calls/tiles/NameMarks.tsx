/*
 * Puts a shield for moderators and whatever fills the badge slot beside a name; the shield needs
 * no more than a user id, so the reconnecting tile can show it without a media participant.
 */
import { Shield } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import type { MediaParticipant } from "@/media/media-room";
import { participantBadgeSlot } from "@/shell/slots/calls";
import { Slot } from "@/shell/slots/slot";
import { Tooltip } from "@/ui/controls/Tooltip";
import { useIsModerator } from "./use-person";

/** What stands beside somebody's name. */
export const NameMarks = ({ participant }: { participant: MediaParticipant }) => (
  <>
    <ModeratorMark userId={participant.identity} />
    <Slot of={participantBadgeSlot} participant={participant} />
  </>
);

/** Of whoever may give and take others' rights. */
export function ModeratorMark({ userId }: { userId: string }) {
  const translate = useTranslate();
  const label = translate("ulmera.calls.tile.moderator");
  // Both hooks have run by the time this returns, so their order stays the same on every render.
  if (!useIsModerator(userId)) return null;
  return (
    <Tooltip label={label}>
      <Shield role="img" aria-label={label} className="shrink-0" />
    </Tooltip>
  );
}
