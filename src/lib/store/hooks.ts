import { useCallback, useRef, useSyncExternalStore } from "react";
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

const sameItems = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a.length === b.length && a.every((item, index) => Object.is(item, b[index]));

/** The rows of several keys, absent ones as undefined; the same list while no row changed. */
export function useRows<Row>(
  table: TableStore<Row>,
  keys: readonly string[],
): readonly (Row | undefined)[] {
  const stableKeys = useRef(keys);
  if (!sameItems(stableKeys.current, keys)) stableKeys.current = keys;
  const wanted = stableKeys.current;
  const last = useRef<readonly (Row | undefined)[]>([]);
  return useSyncExternalStore(
    useCallback(
      (wake) => {
        const stops = wanted.map((key) => table.listenKey(key, wake));
        return () => {
          for (const stop of stops) stop();
        };
      },
      [table, wanted],
    ),
    () => {
      const rows = wanted.map((key) => table.get(key));
      if (!sameItems(rows, last.current)) last.current = rows;
      return last.current;
    },
  );
}

/**
 * A value computed from several stores. However many writes a turn of the event loop brings, it is
 * computed once after them, and the component draws only when the result differs.
 */
export function useDerived<T>(
  sources: readonly Pick<Readable<unknown>, "listen">[],
  compute: () => T,
  isEqual: (a: T, b: T) => boolean = Object.is,
): T {
  const stableSources = useRef(sources);
  if (!sameItems(stableSources.current, sources)) stableSources.current = sources;
  const watched = stableSources.current;
  const last = useRef<{ value: T } | null>(null);
  return useSyncExternalStore(
    useCallback(
      (wake) => {
        let timer: ReturnType<typeof setTimeout> | undefined;
        const schedule = () => {
          timer ??= setTimeout(() => {
            timer = undefined;
            wake();
          });
        };
        const stops = watched.map((source) => source.listen(schedule));
        return () => {
          clearTimeout(timer);
          for (const stop of stops) stop();
        };
      },
      [watched],
    ),
    () => {
      const value = compute();
      if (!last.current || !isEqual(last.current.value, value)) last.current = { value };
      return last.current.value;
    },
  );
}
