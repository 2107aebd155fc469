import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";

/** Whoever has a hand up; the others are absent. */
export const raisedHandsStore = new TableStore<true>();
export const myHandRaisedStore = new ValueStore(false);

export function setRaisedHands(identities: readonly string[]): void {
  const raised = new Set(identities);
  for (const identity of [...raisedHandsStore.keys()]) {
    if (!raised.has(identity)) raisedHandsStore.delKey(identity);
  }
  for (const identity of raised) raisedHandsStore.setKey(identity, true);
}

let toggle: (() => void) | null = null;

/** The room tells how to raise and lower the user's hand; null when it closes. */
export function registerHandToggle(newToggle: (() => void) | null): void {
  toggle = newToggle;
}

/** Does nothing while no room is connected. */
export const toggleRaiseHand = (): void => toggle?.();
