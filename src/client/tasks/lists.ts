import type { Unsubscribe } from "@/lib/store/value-store";
import { coreLog } from "@/wire/core-logger";
import { SyncPhase } from "@/wire/phases";
import type { ClientCore } from "../core/client-core";
import { keepTrying } from "../keep-trying";

/** Fetches what no event brings, whenever there is a line again: news, and once the bell's list. */
export function keepListsFresh({ engine, zones, world }: ClientCore): Unsubscribe {
  let areNotificationsAsked = false;
  const isWanted = () =>
    engine.phase.get() === SyncPhase.Live && !world.loadedLists.get().notifications;
  const bootstrapNotifications = async () => {
    if (areNotificationsAsked) return;
    areNotificationsAsked = true;
    // Its events only tell what is new: after a failure the bell would stay empty while the line holds.
    await keepTrying(async () => void (await zones.notifications.list()), isWanted);
    areNotificationsAsked = false;
  };
  return engine.phase.subscribe((phase) => {
    if (phase !== SyncPhase.Live) return;
    zones.news.refresh().catch((error) => coreLog.warn("news refresh failed", error));
    void bootstrapNotifications();
  });
}
