import type { ClientWork } from "@/client/tasks/client-work";
import { loadWhenIdle } from "@/lib/idle";
import { isAppReady } from "./app-ready";

const afterStartMs = 1000;

/**
 * Loads parts of the code while the user looks at the list of chats, so that they needn't wait when
 * they come to them. Who then does hears of a failure.
 */
export const loadAhead =
  (...parts: readonly { load(): Promise<unknown> }[]): ClientWork =>
  () => {
    const load = () => {
      for (const part of parts) part.load().catch(() => {});
    };
    let stopWaiting = () => {};
    const stopListening = isAppReady.subscribe((isReady) => {
      stopWaiting();
      if (isReady) stopWaiting = loadWhenIdle(load, afterStartMs);
    });
    return () => {
      stopListening();
      stopWaiting();
    };
  };
