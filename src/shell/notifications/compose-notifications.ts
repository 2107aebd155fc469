/*
 * Builds client work that starts four sources of news around one shared Announcer. Calling the
 * result with a client starts them, and the function that this returns ends them.
 */
import type { Notification } from "@proto/ulmera/v1/domain/notification_pb";
import type { ClientWork } from "@/client/work/client-work";
import { Announcer } from "./announcer";
import { announceNotifications } from "./bell-news";
import { announceCalls } from "./call-news";
import { announceGames } from "./game-news";
import { announceMessages } from "./message-news";

/** Lets the user hear of what happens from now on, wherever they look. */
export const composeNotifications =
  (showToast: (notification: Notification) => void): ClientWork =>
  (client) => {
    const announcer = new Announcer(client);
    const stops = [
      announceNotifications(client, announcer, showToast),
      announceMessages(client, announcer),
      announceGames(client, announcer),
      announceCalls(client, announcer),
    ];
    // The sources stop before the announcer they share, so none is left running with a stopped
    // one.
    return () => {
      for (const stop of stops) stop();
      announcer.stop();
    };
  };
