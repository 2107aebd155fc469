/*
 * Follows the table of pending messages and announces each refusal by its `randomId`. An id is
 * remembered for as long as its message is in the table.
 */
import { translate } from "@/i18n/i18n";
import type { TableStore } from "@/lib/store/table-store";
import type { Unsubscribe } from "@/lib/store/value-store";
import { PendingState } from "@/wire/phases";
import type { PendingMessage } from "../queue/pending-message";
import { failedReasonOf } from "./failed-reason";

/** Tells why a message of the user was refused; once, also when he tries it again. */
export function announceRejectedMessages(
  pending: TableStore<PendingMessage>,
  announce: (reason: string) => void,
): Unsubscribe {
  const announced = new Set<string>();
  return pending.subscribe((messages) => {
    for (const { randomId, state, error } of messages.values()) {
      // A message that is tried again and refused again still has its id in the set, so it stays
      // silent.
      if (state !== PendingState.Rejected || announced.has(randomId)) continue;
      announced.add(randomId);
      const reason = failedReasonOf(error);
      if (reason) announce(translate(reason.key, reason.values));
    }
    // A Set may lose entries while it is walked. This keeps it from growing beyond the table.
    for (const randomId of announced) if (!messages.has(randomId)) announced.delete(randomId);
  });
}
