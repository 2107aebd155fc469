/*
 * Samples one participant at once and then on a timer, and gives the component the latest result.
 */
import { useEffect, useState } from "react";
import type { MediaParticipant } from "@/media/media-room";
import type { StatSampleMemory } from "./stat-samples";
import { collectTrackStats, type ParticipantStats, qualityNumbers } from "./track-stats";

const nothingYet: ParticipantStats = { connectionQuality: qualityNumbers.unknown, tracks: [] };

/** What is measured of somebody, anew in each period. */
export function useParticipantStats(participant: MediaParticipant, periodMs = 1000) {
  const [stats, setStats] = useState(nothingYet);
  useEffect(() => {
    // Begun anew with each participant or period, so the first result after a change has no rates.
    const memory: StatSampleMemory = new Map();
    let isOver = false;
    const sample = async () => {
      const next = await collectTrackStats(participant, memory);
      // A sample may still be under way at cleanup; its result is dropped.
      if (!isOver) setStats(next);
    };
    void sample();
    const timer = setInterval(() => void sample(), periodMs);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [participant, periodMs]);
  return stats;
}
