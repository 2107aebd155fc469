import type { MediaParticipant } from "@/derived/calls/media-room";
import { SlotPlace } from "./slot";

/**
 * What the transport reports of one participant, over a corner of the tile. The tile keeps its wheel
 * and presses from zooming the picture.
 */
export const participantStatsSlot = new SlotPlace<{
  readonly participant: MediaParticipant;
  readonly onClose: () => void;
}>();
