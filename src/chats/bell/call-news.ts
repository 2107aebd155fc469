/*
 * Turns each incoming call in the store into an announcement, whose words are composed from the
 * state at the time they are asked for.
 */
import type { UlmeraClient } from "@/client/current-client";
import { incomingCallStore } from "@/derived/calls/incoming-call";
import { translate } from "@/i18n/i18n";
import { minuteMs } from "@/lib/durations";
import type { Unsubscribe } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { routeTargetUrl } from "@/shell/notifications/open-notification";
import { displayNameOr } from "@/text/names";
import type { Announcer } from "./announcer";

/** Tells whoever looks elsewhere that a call rings. */
export const announceCalls = ({ stores }: UlmeraClient, announcer: Announcer): Unsubscribe =>
  incomingCallStore.listen((call) => {
    if (!call) return;
    const { callId, fromUserId } = call;
    const rangAtMs = Date.now();
    // The minute is part of the key: rings of one call at 10:00:20 and 10:00:50 share it, one at
    // 10:01:05 has another.
    announcer.announce({
      about: `call:${callId}:${Math.floor(rangAtMs / minuteMs)}`,
      happenedAtMs: rangAtMs,
      group: callId,
      compose() {
        // A call that was answered, ended or replaced by another since then yields null, so
        // nothing is said.
        if (incomingCallStore.get()?.callId !== callId) return null;
        const caller = stores.users.get(fromUserId);
        return {
          title: displayNameOr(caller, translate("common.appName")),
          body: translate("ulmera.calls.incoming.title"),
          tag: `call:${callId}`,
          iconFileId: uuidToString(caller?.avatarFileId),
          route: routeTargetUrl({ kind: "app" }),
          attention: true,
        };
      },
    });
  });
