/*
 * Brings a debug snapshot under a byte limit, on a JSON copy, so the caller's object stays
 * untouched. The entry limit cuts history first, then a binary search finds the fewest further old
 * entries to drop. If that isn't enough, source values give way to error entries, largest first.
 * Each candidate shares the same `diagnostics` and `sources` arrays, so later changes to these
 * show in it.
 */
import { bytes } from "@/lib/telemetry/bytes";
import type { AppDebugSnapshot, DiagnosticRecord, StateSourceSnapshot } from "./records";

export type SnapshotLimits = { readonly maxBytes?: number; readonly maxHistoryEntries?: number };

const isLimit = (limit: number) => Number.isSafeInteger(limit) && limit >= 0;

/**
 * Fits a snapshot into its limits: first the oldest history goes, as little of it as will do, then
 * what the largest sources say. What is still too large comes back all the same.
 */
export function budgetSnapshot(
  snapshot: AppDebugSnapshot,
  { maxBytes: wantedBytes = 65_536, maxHistoryEntries }: SnapshotLimits = {},
): AppDebugSnapshot {
  const copy: AppDebugSnapshot = JSON.parse(JSON.stringify(snapshot));
  const diagnostics: DiagnosticRecord[] = [...(copy.diagnostics ?? [])];
  const sources: StateSourceSnapshot[] = [...copy.state.sources];
  const all = copy.history.items;
  const wantedEntries = maxHistoryEntries ?? all.length;
  if (!isLimit(wantedBytes) || !isLimit(wantedEntries)) {
    diagnostics.push({ code: "snapshot_options", stage: "capture" });
  }
  // A bad limit falls back instead of failing: -1 entries keeps the whole history and leaves a
  // diagnostic.
  const maxBytes = isLimit(wantedBytes) ? wantedBytes : 65_536;
  const entries = isLimit(wantedEntries) ? wantedEntries : all.length;

  const without = (dropped: number): AppDebugSnapshot => ({
    ...copy,
    state: { ...copy.state, sources },
    history: { ...copy.history, truncatedCount: dropped, items: all.slice(dropped) },
    diagnostics,
  });

  let low = Math.max(0, all.length - entries);
  const whole = without(low);
  if (bytes(whole) <= maxBytes) return whole;
  // Pushed before the search, so that the sizes measured there already include it.
  diagnostics.push({ code: "snapshot_budget", stage: "serialize" });
  // With 10 items and `low` at 6, the first try drops 8; if that fits, 7 is tried next. When
  // nothing fits, `low` ends at 10 and history is empty.
  let high = all.length;
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (bytes(without(middle)) <= maxBytes) high = middle;
    else low = middle + 1;
  }

  const result = without(low);
  let size = bytes(result);
  const largest = sources
    .flatMap((source, index) =>
      source.status === "ok" ? { source, index, size: bytes(source.value) } : [],
    )
    .sort((a, b) => b.size - a.size);
  for (const { source, index } of largest) {
    if (size <= maxBytes) break;
    const { name, registrationId, capturedAtUnixNano, monotonicMs } = source;
    const replacement: StateSourceSnapshot = {
      name,
      registrationId,
      capturedAtUnixNano,
      monotonicMs,
      status: "error",
      error: { code: "budget_exceeded", stage: "serialize" },
    };
    // `result` holds this very array, so the write changes it, and only the difference in size has
    // to be added.
    sources[index] = replacement;
    size += bytes(replacement) - bytes(source);
  }
  return result;
}
