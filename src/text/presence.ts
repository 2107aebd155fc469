import { PresenceMode, type User } from "@proto/ulmera/v1/domain/user_pb";
import type { Presence } from "@proto/ulmera/v1/events/ephemeral_pb";
import { translate } from "@/i18n/i18n";
import { timeNow } from "@/lib/store/minute-clock";
import { formatLastSeen } from "./dates";
import type { Maybe } from "./records";

/** What a person says about themselves; at least one of the two isn't empty. */
export type CustomStatus = { emoji: string; text: string };

export function lastSeenText(presence: Maybe<Presence>): string {
  if (presence?.isOnline) return translate("ulmera.right.info.online");
  return formatLastSeen(presence?.lastSeenAtMs);
}

type Being = Pick<Presence, "isOnline">;

/** The dot on an avatar; none while offline. */
export function presenceDotState(
  presence: Maybe<Being>,
  user: Maybe<User>,
): "online" | "away" | "busy" | null {
  if (!presence?.isOnline) return null;
  if (user?.presenceMode === PresenceMode.AWAY) return "away";
  return user?.presenceMode === PresenceMode.DND ? "busy" : "online";
}

/** In the list of chats whoever is away or busy is so while offline too. */
export function listDotState(
  presence: Maybe<Being>,
  user: Maybe<User>,
): ReturnType<typeof presenceDotState> {
  const isSet = user?.presenceMode === PresenceMode.AWAY || user?.presenceMode === PresenceMode.DND;
  return presenceDotState(isSet ? { isOnline: true } : presence, user);
}

export function activeCustomStatus(user: Maybe<User>, now?: number): CustomStatus | null {
  if (!user?.statusEmoji && !user?.statusText) return null;
  const expiresAt = user.statusExpiresAtMs;
  if (expiresAt && expiresAt <= (now ?? timeNow())) return null;
  return { emoji: user.statusEmoji, text: user.statusText };
}

/** The same in one line; empty when there is none. */
export function customStatusText(user: Maybe<User>, now?: number): string {
  const { emoji = "", text = "" } = activeCustomStatus(user, now) ?? {};
  return `${emoji} ${text}`.trim();
}
