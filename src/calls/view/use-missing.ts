/*
 * Feeds a ReconnectTracker with the room's participants and the call's roster, and keeps whom it
 * reports as state. Each look schedules the next for when another grace period runs out. The
 * tracker outlives the effect's reruns, because it must remember who was there before.
 */
import { useEffect, useState } from "react";
import { isSameList } from "@/lib/same";
import type { MediaParticipant } from "@/media/media-room";
import { ReconnectTracker } from "./missing";
import { useRoster } from "./use-roster";

const nobody: readonly string[] = [];

/** Users who fell out of the room and may come back. */
export function useMissing(
  callId: string | null,
  participants: readonly MediaParticipant[],
): readonly string[] {
  const [tracker] = useState(() => new ReconnectTracker());
  const [missing, setMissing] = useState(nobody);
  const listed = useRoster(callId);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      const present = participants.map(({ identity }) => identity);
      const people = listed.map(({ userId }) => userId);
      const found = tracker.update(callId, present, people, Date.now());
      // Returning the last list itself lets React skip the update.
      setMissing((last) => (isSameList(last, found.missing) ? last : found.missing));
      if (found.nextMs !== undefined) timer = setTimeout(look, found.nextMs);
    };
    look();
    return () => clearTimeout(timer);
  }, [tracker, callId, participants, listed]);
  return missing;
}
