import type { ClientWork } from "@/client/work/client-work";
import { activeCallSessionStore } from "@/shell/call-session";
import { recoverStaleChunk } from "@/shell/stale-code";

/** A newer build works in another tab: this page follows, after its call if there is one. */
export const watchSupersededBuild: ClientWork = (client) => {
  let stopWaiting: (() => void) | null = null;
  const endWait = () => {
    stopWaiting?.();
    stopWaiting = null;
  };
  const follow = () => {
    if (recoverStaleChunk() !== "notify" || stopWaiting) return;
    stopWaiting = activeCallSessionStore.listen((session) => {
      if (session) return;
      endWait();
      recoverStaleChunk();
    });
  };
  const stopListening = client.onSuperseded(follow);
  return () => {
    stopListening();
    endWait();
  };
};
