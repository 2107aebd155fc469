import { ValueStore } from "@/lib/store/value-store";

export type CallSession = {
  readonly callId: string;
  readonly chatId: string;
};

/** The call that this page takes part in. While there is one, nothing may reload the page. */
export const activeCallSessionStore = new ValueStore<CallSession | null>(null);
