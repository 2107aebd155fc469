import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import { ulmera } from "@/client/current-client";
import { hasStayed, type Occurrence } from "@/derived/events/occurrences";
import { useDerived, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";

/** Whether an occurrence is on, or over. It is on for as long as somebody is still in its call. */
export function useEventStage(event: ChatEvent | undefined, occurrence: Occurrence | null) {
  const now = useValue(minuteClock);
  const callId = uuidToString(event?.callId);
  const { callParticipants } = ulmera().stores;
  const isCallOn = useDerived(
    () => occurrence !== null && hasStayed(callParticipants, callId, occurrence.endMs),
    [callParticipants, callId, occurrence],
  );
  const isLive =
    occurrence !== null && occurrence.startMs <= now && (now < occurrence.endMs || isCallOn);
  return { now, isLive, isPast: occurrence !== null && !isLive && occurrence.endMs <= now };
}
