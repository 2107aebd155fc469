import { useEffect } from "react";
import { derived } from "./store/derived";
import { type Unsubscribe, ValueStore } from "./store/value-store";

/*
 * What lives as long as the page and would go with it: chosen files, recordings, editors, what is typed
 * into a `Form`. Whoever holds such a thing says so here, in one line. No reload that the app begins by
 * itself comes before it is gone.
 */

type HasWork = () => boolean;

const holders = new ValueStore<readonly HasWork[]>([]);

export const hasUnsavedWork = derived(() => holders.get().some((hasWork) => hasWork()));

/** `hasWork` reads stores: their changes count at once. */
export function noteUnsavedWork(hasWork: HasWork): Unsubscribe {
  // One of its own, so that the same may be noted twice.
  const holder = () => hasWork();
  holders.set([...holders.get(), holder]);
  return () => holders.set(holders.get().filter((other) => other !== holder));
}

/** For what a component holds. */
export function useUnsavedWork(hasWork: boolean): void {
  useEffect(() => {
    if (hasWork) return noteUnsavedWork(() => true);
  }, [hasWork]);
}

/** For what is on its way, whatever becomes of it. Gives the same promise back. */
export function unsavedUntilDone<Result>(work: Promise<Result>): Promise<Result> {
  const done = noteUnsavedWork(() => true);
  work.then(done, done);
  return work;
}
