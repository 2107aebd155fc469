import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { useEffect, useState } from "react";
import { emptyTableAtom, ulmeraOrNull } from "@/client/current-client";
import { isSameList } from "@/lib/same";
import { useRow } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import { uuidToString } from "@/schema/ids";
import { ReconnectTracker } from "./missing";

const nobody: readonly string[] = [];

/** Users who fell out of the room and may come back. */
export function useMissing(
  callId: string | null,
  participants: readonly MediaParticipant[],
): readonly string[] {
  const [tracker] = useState(() => new ReconnectTracker());
  const [missing, setMissing] = useState(nobody);
  const roster = useRow<readonly CallParticipant[]>(
    ulmeraOrNull()?.stores.callParticipants ?? emptyTableAtom,
    callId,
  );
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      const present = participants.map(({ identity }) => identity);
      const listed = (roster ?? []).flatMap(({ userId }) => uuidToString(userId) ?? []);
      const found = tracker.update(callId, present, listed, Date.now());
      setMissing((last) => (isSameList(last, found.missing) ? last : found.missing));
      if (found.nextMs !== undefined) timer = setTimeout(look, found.nextMs);
    };
    look();
    return () => clearTimeout(timer);
  }, [tracker, callId, participants, roster]);
  return missing;
}
