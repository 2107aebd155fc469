import type { CDPSession, Page } from "@playwright/test";

export const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** How long the main thread has worked, in milliseconds; others on the machine don't count. */
export async function workOf(session: CDPSession): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN) * 1000;
}

/** Waits until the page does nothing any more, and answers how long it has worked. */
export async function rest(session: CDPSession): Promise<number> {
  for (let before = await workOf(session); ; ) {
    await wait(1500);
    const now = await workOf(session);
    if (now - before < 15) return now;
    before = now;
  }
}

/** How many frames come late meanwhile, in percent, where one is due every `frameMs`. */
export const lateFrames = (page: Page, ms: number, frameMs = 17): Promise<number> =>
  page.evaluate(
    async ([duration, dueMs]) => {
      // A frame that comes at its time may be told a little late.
      const onTimeMs = dueMs * 1.5;
      const until = performance.now() + duration;
      let [late, frames, before] = [0, 0, performance.now()];
      while (before < until) {
        const now = await new Promise<number>(requestAnimationFrame);
        if (now - before > onTimeMs) late++;
        frames++;
        before = now;
      }
      return (late / frames) * 100;
    },
    [ms, frameMs] as const,
  );
