/*
 * Offers the participant stats panel to its slot as a lazily imported part, and lists the same
 * part for loading ahead.
 */
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { participantStatsSlot } from "@/shell/slots/calls";

const ParticipantStatsPanel = lazyPart(
  async () => (await import("./ParticipantStatsPanel")).ParticipantStatsPanel,
);

export const brings: Brings = {
  work: [loadAhead(ParticipantStatsPanel)],
  offers: [() => participantStatsSlot.fill(ParticipantStatsPanel)],
};
