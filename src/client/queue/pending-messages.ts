import { TableStore } from "@/lib/store/table-store";
import { PendingState } from "@/wire/phases";
import type { PendingMessage } from "./pending-message";

/** The outgoing messages, and which of them a timeline shows. */
export class PendingMessages {
  /** By random id. */
  readonly rows = new TableStore<PendingMessage>();
  /** In the order in which they were written; a timeline without any has no row. */
  readonly idsByTimeline = new TableStore<readonly string[]>();

  add(message: PendingMessage): void {
    const { randomId, timelineId } = message;
    this.rows.setKey(randomId, message);
    const ids = this.idsByTimeline.get(timelineId) ?? [];
    if (!ids.includes(randomId)) this.idsByTimeline.setKey(timelineId, [...ids, randomId]);
  }

  change(randomId: string, change: Partial<PendingMessage>): void {
    const message = this.rows.get(randomId);
    if (message) this.rows.setKey(randomId, { ...message, ...change });
  }

  /** A rejected message waits again; false for any other. */
  unreject(randomId: string): boolean {
    if (this.rows.get(randomId)?.state !== PendingState.Rejected) return false;
    this.change(randomId, { state: PendingState.Pending, error: null });
    return true;
  }

  remove(randomId: string): void {
    const { timelineId } = this.rows.get(randomId) ?? {};
    if (timelineId === undefined) return;
    this.rows.delKey(randomId);
    const ids = this.idsByTimeline.get(timelineId)?.filter((id) => id !== randomId) ?? [];
    if (ids.length > 0) this.idsByTimeline.setKey(timelineId, ids);
    else this.idsByTimeline.delKey(timelineId);
  }

  ofTimeline(timelineId: string): PendingMessage[] {
    const ids = this.idsByTimeline.get(timelineId) ?? [];
    return ids.flatMap((id) => this.rows.get(id) ?? []).sort(byAge);
  }

  /** Those that still have to be sent, the oldest first. */
  waiting(): PendingMessage[] {
    return [...this.rows.values()]
      .filter(({ state }) => state === PendingState.Pending)
      .sort(byAge);
  }
}

const byAge = (a: PendingMessage, b: PendingMessage): number => a.queuedAtMs - b.queuedAtMs;
