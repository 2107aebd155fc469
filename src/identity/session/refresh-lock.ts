import { requestPatienceMs } from "../http-client";

/** Longer than a refresh can take, so that only a tab that sleeps with the lock is passed over. */
const patienceMs = requestPatienceMs * 1.5;

/**
 * Runs work while no other tab runs work of the same name. Without locks, or when a frozen tab keeps
 * one, the work runs anyway.
 */
export async function runAlone<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  let running: Promise<T> | undefined;
  try {
    await locks.request(name, { signal: AbortSignal.timeout(patienceMs) }, () => {
      running = work();
      return running;
    });
  } catch {
    // The lock was not to be had; a failure of the work itself is passed on below.
  }
  return running ?? work();
}
