import { useCallback, useState } from "react";

/** The messages that the user has selected, by the text of their ids. */
export type Selection = {
  readonly ids: ReadonlySet<string>;
  readonly isActive: boolean;
  begin(): void;
  clear(): void;
  /** Several at once when they are an album. */
  toggle(ids: readonly string[]): void;
  /** Instead of what was selected. */
  replace(ids: readonly string[]): void;
};

const none: ReadonlySet<string> = new Set();

export function useSelection(): Selection {
  const [ids, setIds] = useState(none);
  const [isOn, setOn] = useState(false);
  const begin = useCallback(() => setOn(true), []);
  const clear = useCallback(() => {
    setIds(none);
    setOn(false);
  }, []);
  const toggle = useCallback(
    (changed: readonly string[]) => {
      const next = new Set(ids);
      const areThere = changed.every((id) => next.has(id));
      for (const id of changed) areThere ? next.delete(id) : next.add(id);
      setIds(next);
      setOn(next.size > 0);
    },
    [ids],
  );
  const replace = useCallback((next: readonly string[]) => {
    setIds(new Set(next));
    setOn(true);
  }, []);
  return { ids, isActive: isOn || ids.size > 0, begin, clear, toggle, replace };
}
