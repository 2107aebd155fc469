import { useCallback, useMemo, useSyncExternalStore } from "react";
import { derived } from "./derived";
import type { TableStore } from "./table-store";
import type { Readable } from "./value-store";

/** The current value of a store; draws anew when it changes. */
export function useValue<T>(store: Readable<T>): T {
  return useSyncExternalStore(
    useCallback((wake) => store.listen(wake), [store]),
    () => store.get(),
  );
}

/** One row of a table; other rows may change without waking the component. */
export function useRow<Row>(
  table: TableStore<Row>,
  key: string | null | undefined,
): Row | undefined {
  return useSyncExternalStore(
    useCallback((wake) => (key ? table.listenKey(key, wake) : () => {}), [table, key]),
    () => (key ? table.get(key) : undefined),
  );
}

/**
 * A value that this component works out from stores. It draws anew only when the result differs;
 * what several components show is better shared: a `derived` value that each of them uses.
 * `dependencies` are those of `compute` that aren't stores.
 */
export function useDerived<T>(
  compute: () => T,
  dependencies: readonly unknown[],
  isEqual?: (before: T, now: T) => boolean,
): T {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller's are checked at the caller
  return useValue(useMemo(() => derived(compute, isEqual), dependencies));
}
