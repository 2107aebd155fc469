/*
 * Builds the whole set of client stores out of a given world and a queue of pending messages. Most
 * entries are the world's own stores, so a test that writes to the world sees the change here at
 * once. Only the returned words and the two phases are made anew, with the phases starting as live
 * and connected.
 */
import type { ClientStores } from "@/client/current-client";
import type { ReturnedWords } from "@/client/drafts/returned-words";
import { PendingMessages } from "@/client/queue/pending-messages";
import type { World } from "@/client/world/world";
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { DialPhase, SyncPhase } from "@/wire/phases";

/** The stores of a client that nothing runs behind, for tests and development pages. */
export function stillStores(world: World, pending = new PendingMessages()) {
  return {
    ...world.tables,
    returnedWords: new TableStore<ReturnedWords>(),
    selfId: world.selfId,
    connection: world.connection,
    isRestored: world.isRestored,
    settings: world.settings,
    notificationState: world.notificationState,
    newsUnread: world.newsUnread,
    loadedLists: world.loadedLists,
    syncPhase: new ValueStore<SyncPhase>(SyncPhase.Live),
    reconnectPhase: new ValueStore(DialPhase.Connected),
    pendingMessages: pending.rows,
    pendingIdsByTimeline: pending.idsByTimeline,
    pendingByTimeline: (timelineId: string) => pending.ofTimeline(timelineId),
    discardPending: (randomId: string) => pending.remove(randomId),
    // `void` drops whatever `unreject` gives back, so callers get nothing to wait for.
    retryPending: (randomId: string) => void pending.unreject(randomId),
  } satisfies ClientStores;
}
