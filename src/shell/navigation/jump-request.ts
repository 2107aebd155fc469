import { ValueStore } from "@/lib/store/value-store";

/** Asks the list that shows a timeline to scroll to one of its messages. */
export type JumpRequest = {
  readonly msgId: bigint;
  /** Tells requests for the same message apart. */
  readonly nonce: number;
  /** Or the key of a thread's list. Without one the timeline of the selected chat is meant. */
  readonly timelineId?: string;
};

export const jumpRequest = new ValueStore<JumpRequest | null>(null);

let lastNonce = 0;

export const requestJump = (msgId: bigint, timelineId?: string): void =>
  jumpRequest.set({ msgId, nonce: ++lastNonce, timelineId });

/** Called after scrolling. A request that came meanwhile stays. */
export function consumeJump(nonce: number): void {
  if (jumpRequest.get()?.nonce === nonce) jumpRequest.set(null);
}
