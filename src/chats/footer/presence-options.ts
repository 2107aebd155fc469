import { PresenceMode, type User } from "@proto/ulmera/v1/domain/user_pb";

export const PRESENCE_OPTIONS = [
  { mode: PresenceMode.AUTO, id: "active", dot: "bg-online" },
  { mode: PresenceMode.AWAY, id: "away", dot: "bg-away" },
  { mode: PresenceMode.DND, id: "dnd", dot: "bg-busy" },
] as const;

/** How the user appears to others while they are here. */
export const presenceOptionOf = (me: User | undefined) =>
  PRESENCE_OPTIONS.find(({ mode }) => mode === me?.presenceMode) ?? PRESENCE_OPTIONS[0];
