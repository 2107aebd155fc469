import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { useMemo } from "react";
import { emptyTableAtom, ulmeraOrNull } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";

/** Somebody whom the service lists in a call, whether or not they have reached its room. */
export type Listed = { readonly userId: string; readonly isSharing: boolean };

/** In the order in which they came. */
export function useRoster(callId: string | null): readonly Listed[] {
  const roster = useRow<readonly CallParticipant[]>(
    ulmeraOrNull()?.stores.callParticipants ?? emptyTableAtom,
    callId,
  );
  return useMemo(
    () =>
      (roster ?? []).flatMap(({ userId, isScreenSharing }) => {
        const id = uuidToString(userId);
        return id === null ? [] : { userId: id, isSharing: isScreenSharing };
      }),
    [roster],
  );
}
