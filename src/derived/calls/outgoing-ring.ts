import { CallDeclineReason } from "@proto/ulmera/v1/events/ephemeral_pb";
import { subscribeEphemeral } from "@/client/current-client";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { writeCallResumeRing } from "./call-resume";
import { callStateStore } from "./call-session";

export const OUTGOING_RING_MS = 45_000;

export type RingEnd = "timeout" | "busy" | "declined";

/** The user calls somebody who hasn't answered yet. */
export type OutgoingRing = {
  readonly chatId: string;
  readonly callId: string;
  readonly peerUserId: string;
  /** Null while it rings. */
  readonly endedReason: RingEnd | null;
};

const ring = new ValueStore<OutgoingRing | null>(null);
let timer: ReturnType<typeof setTimeout> | undefined;

export const outgoingRing: Readable<OutgoingRing | null> = ring;

/** After a reload it rings on until the same moment. */
export function startOutgoingRing(
  call: Omit<OutgoingRing, "endedReason">,
  endsAtMs = Date.now() + OUTGOING_RING_MS,
): void {
  clearTimeout(timer);
  writeCallResumeRing(endsAtMs);
  const { chatId, callId, peerUserId } = call;
  ring.set({ chatId, callId, peerUserId, endedReason: null });
  timer = setTimeout(() => endOutgoingRing("timeout"), endsAtMs - Date.now());
}

/** Somebody has answered, or the call is over. */
export function clearOutgoingRing(): void {
  clearTimeout(timer);
  writeCallResumeRing(null);
  ring.set(null);
}

/** Nobody will answer. Only the first reason counts. */
export function endOutgoingRing(endedReason: RingEnd): void {
  const current = ring.get();
  if (!current || current.endedReason) return;
  clearTimeout(timer);
  ring.set({ ...current, endedReason });
}

subscribeEphemeral(({ kind }) => {
  if (kind.case !== "callDeclined") return;
  const { callId, reason } = kind.value;
  if (uuidToString(callId) !== ring.get()?.callId) return;
  endOutgoingRing(reason === CallDeclineReason.BUSY ? "busy" : "declined");
});

callStateStore.listen(() => {
  const rung = ring.get();
  // Whoever has gone on to another call isn't told later that nobody answered in this one.
  if (rung && callStateStore.get().activeSession?.callId !== rung.callId) clearOutgoingRing();
});
