import { requestPatienceMs } from "../http-client";

/** Longer than a refresh can take, so that only a tab that sleeps with the lock is passed over. */
const patienceMs = requestPatienceMs * 1.5;

/**
 * Runs work while no other tab runs work of the same name, and keeps the others waiting until
 * `settle` completes. Without locks, or when a frozen tab keeps one, the work runs anyway.
 */
export async function runAlone<T>(
  name: string,
  work: () => Promise<T>,
  settle: () => Promise<void>,
): Promise<T> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  return new Promise<T>((resolve, reject) => {
    const whenAlone = async () => {
      try {
        resolve(await work());
      } catch (error) {
        reject(error);
      }
      await settle();
    };
    const signal = AbortSignal.timeout(patienceMs);
    // It fails only when the lock isn't to be had.
    locks.request(name, { signal }, whenAlone).catch(() => resolve(work()));
  });
}
