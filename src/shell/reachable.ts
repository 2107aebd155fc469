import { clientAtom } from "@/client/current-client";
import { derived } from "@/lib/store/derived";
import type { Unsubscribe } from "@/lib/store/value-store";
import { SyncPhase } from "@/wire/phases";

const longestAnswerMs = 5000;

export async function isThere(address: string): Promise<boolean> {
  if (navigator.onLine === false) return false;
  try {
    const { ok } = await fetch(address, {
      method: "HEAD",
      cache: "no-store",
      signal: AbortSignal.timeout(longestAnswerMs),
    });
    return ok;
  } catch {
    return false;
  }
}

/** Whether a reload would bring the page back. */
export const canReload = (): Promise<boolean> => isThere(location.pathname);

const isLive = derived(() => clientAtom.get()?.stores.syncPhase.get() === SyncPhase.Live);
const askEveryMs = 5000;

/**
 * Runs once, when a reload would bring the page back. The client of whoever is signed in hears of it
 * first; the others ask now and then.
 */
export function whenReachable(run: () => void): Unsubscribe {
  const ask = async () => {
    if (!(await canReload()) || isOver) return;
    stop();
    run();
  };
  let isOver = false;
  const timer = setInterval(ask, askEveryMs);
  const stopListening = isLive.listen(ask);
  const stop = () => {
    isOver = true;
    clearInterval(timer);
    stopListening();
  };
  return stop;
}
