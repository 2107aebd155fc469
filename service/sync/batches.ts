import type { SyncEvent } from "@proto/ulmera/v1/events/events_pb";
import type { EventLog, LoggedEvent } from "../core/event-log";
import { idText } from "../core/ids";

const MAX_EVENTS = 100;
const MAX_BYTES = 65_536;
const SOME = 10;

export type Batch = {
  events: { seq: bigint; event: SyncEvent }[];
  /** The place up to which the stream was read, events for others included. */
  position: number;
};

/** The next piece of a stream, without what the reader may not see. */
export function readBatch(
  log: EventLog,
  stream: string,
  after: number,
  isFor: (event: LoggedEvent) => boolean,
): Batch {
  const batch: Batch = { events: [], position: after };
  let bytes = 0;
  for (const logged of eventsAfter(log, stream, after)) {
    const { seq, size, event } = logged;
    if (isFor(logged)) {
      bytes += size;
      if (bytes > MAX_BYTES && batch.events.length > 0) break;
      batch.events.push({ seq: BigInt(seq), event });
    }
    batch.position = seq;
  }
  return batch;
}

/** Read some at a time: two long ones may be enough. */
function* eventsAfter(log: EventLog, stream: string, after: number): Generator<LoggedEvent> {
  for (let read = 0; read < MAX_EVENTS; read += SOME) {
    const some = log.read(stream, after, SOME);
    yield* some;
    if (some.length < SOME) return;
    after = some.at(-1)?.seq ?? after;
  }
}

/** Whether the event is a message that counts as unread for the reader. */
export function isMessageOfAnother({ kind }: SyncEvent, readerId: string): boolean {
  if (kind.case !== "timeline" || kind.value.kind.case !== "messageSent") return false;
  return idText(kind.value.kind.value.message?.senderUserId) !== readerId;
}
