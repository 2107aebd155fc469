import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { SyncPhase } from "@/wire/phases";
import type { PendingMessage } from "../queue/pending-message";
import type { SendQueue } from "../queue/send-queue";
import type { SyncEngine } from "../sync/sync-engine";
import type { ShownWork } from "../tabs/mirrored-stores";

const emptyWork = (): ShownWork => ({
  syncPhase: new ValueStore<SyncPhase>(SyncPhase.Idle),
  pendingMessages: new TableStore<PendingMessage>(),
  pendingIdsByTimeline: new TableStore<readonly string[]>(),
});

/** Keeps a table in step with two others; `join` makes one row of two under the same key. */
function showBoth<Row>(
  shown: TableStore<Row>,
  sources: readonly [TableStore<Row>, TableStore<Row>],
  join: (first: Row, second: Row) => Row,
): void {
  const follow = (key: string) => {
    const [first, second] = sources.map((table) => table.get(key));
    const row = first && second ? join(first, second) : (first ?? second);
    if (row === undefined) shown.delKey(key);
    else shown.setKey(key, row);
  };
  const followAll = () => {
    const keys = [shown, ...sources].flatMap((table) => [...table.keys()]);
    for (const key of new Set(keys)) follow(key);
  };
  for (const source of sources) {
    source.listen((changed) => (changed === undefined ? followAll() : follow(changed)));
  }
}

/**
 * What screens show of the engine and the queue: this tab's own, and the master's if that is another
 * tab. A message on its way from here to the master never leaves the screen.
 */
export class WorkOnScreen {
  readonly shown = emptyWork();
  /** For the other tabs to copy. */
  readonly own: ShownWork;
  /** Empty while this tab is the master. */
  readonly ofMaster = emptyWork();

  constructor(engine: SyncEngine, queue: SendQueue) {
    const { pending: pendingMessages, pendingIdsByTimeline } = queue;
    this.own = { syncPhase: engine.phase, pendingMessages, pendingIdsByTimeline };
    const { shown, own, ofMaster } = this;
    const showPhase = () => {
      const phase = own.syncPhase.get();
      shown.syncPhase.set(phase === SyncPhase.Idle ? ofMaster.syncPhase.get() : phase);
    };
    for (const { syncPhase } of [own, ofMaster]) syncPhase.listen(showPhase);
    showBoth(
      shown.pendingMessages,
      [own.pendingMessages, ofMaster.pendingMessages],
      (message) => message,
    );
    showBoth(
      shown.pendingIdsByTimeline,
      [ofMaster.pendingIdsByTimeline, own.pendingIdsByTimeline],
      (older, newer) => [...new Set([...older, ...newer])],
    );
  }

  /** The oldest first. */
  messagesOf(timelineId: string): PendingMessage[] {
    const { pendingIdsByTimeline, pendingMessages } = this.shown;
    return (pendingIdsByTimeline.get(timelineId) ?? [])
      .flatMap((randomId) => pendingMessages.get(randomId) ?? [])
      .sort((a, b) => a.queuedAtMs - b.queuedAtMs);
  }

  /** This tab is the master now. */
  forgetMaster(): void {
    this.ofMaster.syncPhase.set(SyncPhase.Idle);
    this.ofMaster.pendingMessages.clear();
    this.ofMaster.pendingIdsByTimeline.clear();
  }
}
