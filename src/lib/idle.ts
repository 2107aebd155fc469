/** The user pays for what is loaded, or has a slow line: only what they ask for is worth it. */
const savesData = (): boolean =>
  (globalThis.navigator as { connection?: { saveData?: boolean } } | undefined)?.connection
    ?.saveData === true;

/**
 * Loads something ahead of its use, when the page has had nothing to do for a while. The start of the
 * app is over by then. Gives the function that ends the wait.
 */
export function loadWhenIdle(load: () => void, afterMs: number): () => void {
  if (savesData()) return () => {};
  let idle = 0;
  const timer = setTimeout(() => {
    // Some browsers don't tell when they have nothing to do.
    if (typeof requestIdleCallback === "function") idle = requestIdleCallback(load);
    else load();
  }, afterMs);
  return () => {
    clearTimeout(timer);
    if (idle) cancelIdleCallback(idle);
  };
}

/** Resolves when the page has nothing more urgent to do, and after a second at the latest. */
export const untilIdle = (): Promise<void> =>
  new Promise((resolve) => {
    if (typeof requestIdleCallback !== "function") setTimeout(resolve);
    else requestIdleCallback(() => resolve(), { timeout: 1000 });
  });
