/*
 * Reports the client's stores to a telemetry sink in two ways: descriptions registered under a
 * name, built from the stores when they are called for, and events sent as the stores change.
 * Connection and window changes become events at once, while changes of the world's tables gather
 * in one map that a microtask empties. The returned function ends the registrations and the
 * listening together.
 */
import type { OperationTelemetry } from "@/telemetry/operations";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import type { ClientStores } from "../current-client";
import type { TimelineWindow } from "../world/timeline-window";
import { worldTableNames } from "../world/world-tables";
import { windowDiagnostics } from "../zones/timeline/window-diagnostics";

const MOST_WINDOWS = 100;

/** Tells telemetry what the client holds and what changes, and nothing that people wrote. */
export function startTelemetry(
  telemetry: OperationTelemetry,
  stores: ClientStores,
  describeClient: () => object,
): () => void {
  // Without a sink nothing is registered or listened to, and the caller still gets a function to
  // call at the end.
  if (!telemetry.sink) return () => {};
  const { connection, windows, pendingMessages } = stores;

  // With 130 windows this gives a total of 130, 100 described and 30 omitted; with 40, the lower
  // bound keeps omitted at 0.
  const describeWindows = () => ({
    total: windows.size,
    omitted: Math.max(0, windows.size - MOST_WINDOWS),
    windows: [...windows.entries()]
      .slice(0, MOST_WINDOWS)
      .map(([timelineId, window]) => ({ timelineId, ...windowDiagnostics(window) })),
  });
  const describeAll = () => ({
    ...describeClient(),
    connection: connection.get(),
    syncPhase: stores.syncPhase.get(),
    resident: Object.fromEntries(
      worldTableNames.map((name) => [name, { count: stores[name].size }]),
    ),
    pending: [...pendingMessages.values()].map((message) => ({
      randomId: message.randomId,
      timelineId: message.timelineId,
      state: message.state,
      queuedAtMs: message.queuedAtMs,
      attachments: message.attachments?.length ?? 0,
      errorCode: message.error?.code ?? null,
    })),
  });
  const connectionChanged = () => {
    const { sync, reconnect, nextRetryAtMs } = connection.get();
    telemetry.event("connection.changed", { sync, reconnect, nextRetryAtMs: nextRetryAtMs ?? 0 });
  };
  // Without a key all windows still held are told; a key whose window is gone is told as removed.
  const windowsChanged = (changed?: string) => {
    for (const timelineId of changed === undefined ? windows.keys() : [changed]) {
      telemetry.event("sync.window.changed", aboutWindow(timelineId, windows.get(timelineId)));
    }
  };

  /** By table: whether more than one key has changed in this turn, and the operation that did it. */
  const changes = new Map<string, { areMany: boolean; trace: TraceCarrier | undefined }>();
  const tellChanges = () => {
    for (const [store, { areMany, trace }] of changes) {
      telemetry.event("store.changed", { store, changed: areMany ? 0 : 1 }, trace);
    }
    changes.clear();
  };
  // A start brings thousands of records: told one by one they would push all else out of the history.
  const storeChanged = (store: string, key?: string) => {
    // A second call in the same turn counts as many even for the same key, and the trace stays
    // that of the first. The event then carries 0 instead of 1.
    const known = changes.get(store);
    if (known) known.areMany = true;
    else {
      // Only the first entry queues the microtask, which relies on the map being emptied after
      // each telling.
      if (changes.size === 0) queueMicrotask(tellChanges);
      changes.set(store, { areMany: key === undefined, trace: telemetry.dispatchContext });
    }
  };

  const stops = [
    telemetry.state("headless", describeAll),
    telemetry.state("headless.windows", describeWindows),
    connection.listen(connectionChanged),
    windows.listen(windowsChanged),
    ...worldTableNames.map((store) => stores[store].listen((key) => storeChanged(store, key))),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

function aboutWindow(timelineId: string, window: TimelineWindow | undefined) {
  if (!window) return { timelineId, removed: true };
  const { firstMsgId, lastMsgId, activeSlice, atTail, hasOlder, messageCount } =
    windowDiagnostics(window);
  return {
    timelineId,
    activeSlice,
    atTail,
    hasOlder,
    messageCount,
    sliceCount: window.slices.length,
    firstMsgId: firstMsgId ?? "",
    lastMsgId: lastMsgId ?? "",
  };
}
