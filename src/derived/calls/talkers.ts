import { TableStore } from "@/lib/store/table-store";

/** Who speaks in a call that this page takes part in: ids of users by the id of the call. */
export const callTalkers = new TableStore<readonly string[]>();

export const setCallTalkers = (callId: string, identities: readonly string[]): void =>
  callTalkers.setKey(callId, identities);

export const clearCallTalkers = (callId: string): void => callTalkers.delKey(callId);
