import type { Unsubscribe } from "@/lib/store/value-store";
import { coreLog } from "@/wire/core-logger";
import { SyncPhase } from "@/wire/phases";
import type { ClientCore } from "../core/client-core";

/** Fetches what no event brings, whenever there is a line again: news, and once the bell's list. */
export function keepListsFresh({ engine, zones, world }: ClientCore): Unsubscribe {
  let areNotificationsAsked = false;
  const bootstrapNotifications = async () => {
    if (areNotificationsAsked || world.loadedLists.get().notifications) return;
    areNotificationsAsked = true;
    await zones.notifications.list().catch(() => {});
    areNotificationsAsked = false;
  };
  return engine.phase.subscribe((phase) => {
    if (phase !== SyncPhase.Live) return;
    zones.news.refresh().catch((error) => coreLog.warn("news refresh failed", error));
    void bootstrapNotifications();
  });
}
