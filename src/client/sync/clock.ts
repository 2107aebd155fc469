export type SyncClock = {
  /** Milliseconds that only grow. */
  now(): number;
  /** Runs the work as a task of its own: the next one, or after a time. */
  defer(work: () => void, ms: number): void;
  /** Nobody looks, so nothing has to stay fluent. */
  hidden(): boolean;
};

export const createClock = (): SyncClock => ({
  now: () => performance.now(),
  defer(work, ms) {
    if (ms > 0) setTimeout(work, ms);
    else nextTask(work);
  },
  hidden: () => typeof document === "undefined" || document.hidden,
});

/** Browsers stretch repeated timers of no delay to 4 ms, but not messages. */
function nextTask(work: () => void): void {
  if (typeof MessageChannel === "undefined") {
    setTimeout(work, 0);
    return;
  }
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    port1.close();
    work();
  };
  port2.postMessage(null);
}
