import type { CDPSession } from "@playwright/test";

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
