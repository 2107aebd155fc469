import { clientAtom } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";

/** How much of the call's own chat the user hasn't read. */
export const useCallUnread = (callId: string | null): number =>
  useDerived(() => {
    const stores = clientAtom.get()?.stores;
    const timelineId = uuidToString(stores?.calls.get(callId ?? "")?.timelineId);
    return stores?.readStates.get(timelineId ?? "")?.unreadCount ?? 0;
  }, [callId]);
