import type { ClientWork } from "@/client/tasks/client-work";
import { loadWhenIdle } from "@/lib/idle";
import { isAppReady } from "./app-ready";

const afterStartMs = 1000;

/**
 * Loads a part of the code while the user looks at the list of chats, so that they needn't wait when
 * they come to it. Who then does hears of a failure.
 */
export const loadAhead =
  (load: () => Promise<unknown>): ClientWork =>
  () => {
    let stopWaiting = () => {};
    const stopListening = isAppReady.subscribe((isReady) => {
      stopWaiting();
      if (isReady) stopWaiting = loadWhenIdle(() => void load().catch(() => {}), afterStartMs);
    });
    return () => {
      stopListening();
      stopWaiting();
    };
  };
