import type { ClientWork } from "@/client/tasks/client-work";
import { isAppReady } from "@/shell/app-ready";
import { SyncPhase } from "@/wire/phases";

/** On a slow line an app that still loads its chats is better than a form that is done. */
const longestWaitMs = 2500;

/** Tells when the user's chats are there. */
export const announceReadiness: ClientWork = ({ stores }) => {
  const timer = setTimeout(() => isAppReady.set(true), longestWaitMs);
  const look = () => {
    if (stores.syncPhase.get() === SyncPhase.Live) isAppReady.set(true);
  };
  const stopListening = stores.syncPhase.listen(look);
  look();
  return () => {
    clearTimeout(timer);
    stopListening();
    isAppReady.set(false);
  };
};
