import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { participantStatsSlot } from "@/shell/slots/calls";

const ParticipantStatsPanel = lazyPart(
  async () => (await import("./ParticipantStatsPanel")).ParticipantStatsPanel,
);

export const brings: Brings = {
  offers: [() => participantStatsSlot.fill(ParticipantStatsPanel)],
};
