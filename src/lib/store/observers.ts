export interface Observer {
  mark(): void;
}

/** Who watches something. Mostly there is one, and a set for each would cost more than the rest. */
export type Observers = Observer | Set<Observer> | undefined;

export function addObserver(there: Observers, observer: Observer): Observers {
  if (there instanceof Set) return there.add(observer);
  return there === undefined || there === observer ? observer : new Set([there, observer]);
}

export function removeObserver(there: Observers, observer: Observer): Observers {
  if (!(there instanceof Set)) return there === observer ? undefined : there;
  there.delete(observer);
  return there.size > 0 ? there : undefined;
}

export function markAll(there: Observers): void {
  if (!(there instanceof Set)) there?.mark();
  else for (const observer of there) observer.mark();
}
