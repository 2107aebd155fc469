import type { MediaParticipant } from "@/media/media-room";
import { SlotPlace } from "./slot";

/**
 * What the transport reports of one participant, over a corner of the tile. The tile keeps its wheel
 * and presses from zooming the picture.
 */
export const participantStatsSlot = new SlotPlace<{
  readonly participant: MediaParticipant;
  readonly onClose: () => void;
}>();

/** The sounds that the user can play into a call, behind a button of its control bar. */
export const soundboardSlot = new SlotPlace<{
  readonly callId: string | null;
  /** Null in a call that the user reached by a link. */
  readonly chatId: string | null;
}>();

/** Stands beside the name of a participant, wherever their tile shows it. */
export const participantBadgeSlot = new SlotPlace<{ readonly participant: MediaParticipant }>();
