import { useValue } from "@/lib/store/hooks";
import { type Readable, type Unsubscribe, ValueStore } from "@/lib/store/value-store";

/**
 * What one screen asks of another without knowing it. A button that asks is only drawn while
 * somebody takes the request: it appears by itself once there is a screen for it.
 */
export interface Request<Detail> {
  /** Does nothing while nobody takes it. */
  (detail: Detail): void;
  readonly isTaken: Readable<boolean>;
  /** The last one to take a request gets it. Gives the function that ends it. */
  take(taker: (detail: Detail) => void): Unsubscribe;
}

export function createRequest<Detail>(): Request<Detail> {
  let current: ((detail: Detail) => void) | null = null;
  const isTaken = new ValueStore(false);
  const take = (taker: (detail: Detail) => void) => {
    const own = (detail: Detail) => taker(detail);
    current = own;
    isTaken.set(true);
    return () => {
      if (current !== own) return;
      current = null;
      isTaken.set(false);
    };
  };
  return Object.assign((detail: Detail) => current?.(detail), { isTaken, take });
}

/** The request while somebody takes it, for a button that is only there then. */
export const useTaken = <Detail>(request: Request<Detail>): Request<Detail> | null =>
  useValue(request.isTaken) ? request : null;
