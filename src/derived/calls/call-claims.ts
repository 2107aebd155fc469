import { randomText } from "@/lib/random-text";

/** One tab tells the others of this browser that it takes part in a call now. */
export type CallClaim = {
  readonly type: "claim";
  readonly callId: string;
  readonly tabId: string;
};

const tabId = randomText();
const channel =
  typeof BroadcastChannel === "function"
    ? new BroadcastChannel("ulmera:call-state-sync")
    : undefined;

export function postCallClaim(callId: string): void {
  channel?.postMessage({ type: "claim", callId, tabId } satisfies CallClaim);
}

/** Called when another tab takes part in a call. */
export function onCallClaim(listener: (callId: string) => void): void {
  channel?.addEventListener("message", ({ data }: MessageEvent<Partial<CallClaim> | null>) => {
    if (data?.type === "claim" && data.callId && data.tabId !== tabId) listener(data.callId);
  });
}
