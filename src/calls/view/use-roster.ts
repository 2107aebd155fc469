import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { useMemo } from "react";
import { emptyTableAtom, ulmeraOrNull } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";

/** The users whom the service lists in a call, whether or not they have reached its room. */
export function useRoster(callId: string | null): readonly string[] {
  const roster = useRow<readonly CallParticipant[]>(
    ulmeraOrNull()?.stores.callParticipants ?? emptyTableAtom,
    callId,
  );
  return useMemo(
    () => (roster ?? []).flatMap(({ userId }) => uuidToString(userId) ?? []),
    [roster],
  );
}
