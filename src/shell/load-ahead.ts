import { type UlmeraClient, ulmeraOrNull } from "@/client/current-client";
import type { ClientWork } from "@/client/tasks/client-work";
import { loadWhenIdle } from "@/lib/idle";
import { OneByOne } from "@/lib/one-by-one";
import { derived } from "@/lib/store/derived";
import { SyncPhase } from "@/wire/phases";
import { isAppReady } from "./app-ready";

const afterStartMs = 1000;

type Part = { load(): Promise<unknown> };

const hasLine = (client: UlmeraClient | null): boolean =>
  client?.stores.syncPhase.get() === SyncPhase.Live;

const loads = new OneByOne();

/**
 * Loads parts of the code to which somebody may come next. A file that fails is dead to most browsers
 * until the page begins anew, and whatever needs it too: so they load one after another, only while
 * there is a line, and none after the first failure. Who then comes to the part hears of it.
 */
export function loadSoon(...parts: readonly Part[]): void {
  for (const part of parts) {
    const load = async () => {
      if (hasLine(ulmeraOrNull())) await part.load();
    };
    loads.run(load).catch(() => loads.end());
  }
}

/**
 * Loads parts of the code while the user looks at the list of chats, so that they needn't wait when
 * they come to them.
 */
export const loadAhead =
  (...parts: readonly Part[]): ClientWork =>
  (client) => {
    let stopWaiting = () => {};
    const isTime = derived(() => isAppReady.get() && hasLine(client));
    const follow = () => {
      stopWaiting();
      if (isTime.get()) stopWaiting = loadWhenIdle(() => loadSoon(...parts), afterStartMs);
    };
    const stopListening = isTime.listen(follow);
    follow();
    return () => {
      stopListening();
      stopWaiting();
    };
  };
