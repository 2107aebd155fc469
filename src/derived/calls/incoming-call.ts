import { ValueStore } from "@/lib/store/value-store";

export type IncomingCall = {
  readonly chatId: string;
  readonly callId: string;
  readonly fromUserId: string;
};

/** The call that rings on this page. */
export const incomingCallStore = new ValueStore<IncomingCall | null>(null);
