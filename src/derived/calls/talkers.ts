import { isSameList } from "@/lib/same";
import { TableStore } from "@/lib/store/table-store";

/** Who speaks in a call that this page takes part in: ids of users by the id of the call. */
export const callTalkers = new TableStore<readonly string[]>();

export function setCallTalkers(callId: string, identities: readonly string[]): void {
  if (!isSameList(callTalkers.get(callId) ?? [], identities))
    callTalkers.setKey(callId, identities);
}

export const clearCallTalkers = (callId: string): void => callTalkers.delKey(callId);
