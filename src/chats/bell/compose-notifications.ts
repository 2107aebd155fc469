/*
 * Joins four sources of news, namely notifications, messages, games and calls, to one announcer
 * made for the client. Sources that receive sinceMs use it to tell news from what was there
 * before. The returned function ends them all.
 */
import type { Notification } from "@proto/ulmera/v1/domain/notification_pb";
import type { UlmeraClient } from "@/client/current-client";
import type { Unsubscribe } from "@/lib/store/value-store";
import { Announcer } from "./announcer";
import { announceNotifications } from "./bell-news";
import { announceCalls } from "./call-news";
import { announceGames } from "./game-news";
import { announceMessages } from "./message-news";

/** Lets the user hear of what happens from then on, wherever they look. */
export const composeNotifications =
  (showToast: (notification: Notification) => void) =>
  (client: UlmeraClient, sinceMs = Date.now()): Unsubscribe => {
    const announcer = new Announcer(client);
    const stops = [
      announceNotifications(client, announcer, { sinceMs, showToast }),
      announceMessages(client, announcer, sinceMs),
      announceGames(client, announcer),
      announceCalls(client, announcer),
    ];
    return () => {
      // The sources go first, so none hands news to an announcer that has stopped.
      for (const stop of stops) stop();
      announcer.stop();
    };
  };
