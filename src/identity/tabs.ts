/**
 * Each tab has its own copy of local storage: what one writes reaches the others some milliseconds
 * later, and not in order with its messages or its locks.
 */
const storageLagMs = 200;

/** Completes when what was written at that time, or is being written now, can be read in every tab. */
export async function storageArrival(writtenAt = Date.now()): Promise<void> {
  const wait = writtenAt + storageLagMs - Date.now();
  if (wait > 0) await new Promise((resolve) => setTimeout(resolve, wait));
}

/**
 * Calls back when another tab says that it has changed one of the keys, and again when the change is
 * here. Gives the function that tells the others.
 */
export function followTabs(
  channelName: string,
  keys: readonly string[],
  onChange: () => void,
): (message: object) => void {
  globalThis.addEventListener?.("storage", ({ key }) => {
    // A null key means that the whole storage was emptied.
    if (key === null || keys.includes(key)) onChange();
  });
  if (typeof BroadcastChannel !== "function") return () => {};
  const channel = new BroadcastChannel(channelName);
  channel.addEventListener("message", onChange);
  return (message) => channel.postMessage(message);
}
