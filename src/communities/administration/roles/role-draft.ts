import { ChatPermission, type ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import * as z from "zod/mini";
import { translate } from "@/i18n/i18n";

export const ROLE_NAME_MAX = 64;

const complaints = "ulmera.settings.peer.roles";

/** One line without gaps. */
export const roleSchema = z.object({
  name: z.string().check(
    z.trim(),
    z.overwrite((name) => name.replace(/\s+/g, " ")),
    z.minLength(1, { error: () => translate(`${complaints}.nameRequired`) }),
    z.maxLength(ROLE_NAME_MAX, { error: () => translate(`${complaints}.nameTooLong`) }),
  ),
});

/** The rights that a role can give, as the editor shows them. */
export const PERMISSION_GROUPS = [
  {
    id: "messages",
    rights: [
      ChatPermission.POST_MESSAGES,
      ChatPermission.PIN_MESSAGES,
      ChatPermission.MANAGE_MESSAGES,
      ChatPermission.OVERRIDE_CONTENT_POLICY,
    ],
  },
  {
    id: "manage",
    rights: [
      ChatPermission.MANAGE_CHAT,
      ChatPermission.MANAGE_ROLES,
      ChatPermission.MANAGE_INVITES,
      ChatPermission.MANAGE_SOUNDS,
      ChatPermission.MANAGE_EVENTS,
      ChatPermission.MANAGE_TOPICS,
    ],
  },
  {
    id: "moderation",
    rights: [ChatPermission.KICK, ChatPermission.BAN, ChatPermission.MODERATE_CALL],
  },
] as const;

/** What a role allows once some rights are given or taken. The editor doesn't show all it may have. */
export function rightsAfter(
  role: Pick<ChatRole, "permissions"> | undefined,
  switched: ReadonlyMap<ChatPermission, boolean>,
): ChatPermission[] {
  const kept = (role?.permissions ?? []).filter((right) => !switched.has(right));
  return [...kept, ...[...switched.keys()].filter((right) => switched.get(right))];
}
