/*
 * Maps chat permissions of the protocol to short text names; the table is partial, so looking up a
 * right that has no entry gives undefined.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { KeyTail } from "@/i18n/keys";

/**
 * Derived from the translation keys, so names and texts stay in step: "kick" belongs to
 * "ulmera.settings.peer.roles.perm.kick".
 */
export type PermissionFlag = KeyTail<"ulmera.settings.peer.roles.perm.">;

/** The name of each right, under which its text is found too. */
export const PERMISSION_FLAGS: Partial<Record<ChatPermission, PermissionFlag>> = {
  [ChatPermission.POST_MESSAGES]: "postMessages",
  [ChatPermission.PIN_MESSAGES]: "pinMessages",
  [ChatPermission.MANAGE_MESSAGES]: "manageMessages",
  [ChatPermission.OVERRIDE_CONTENT_POLICY]: "overrideContentPolicy",
  [ChatPermission.MANAGE_CHAT]: "manageChat",
  [ChatPermission.MANAGE_ROLES]: "manageRoles",
  [ChatPermission.MANAGE_INVITES]: "manageInvites",
  [ChatPermission.MANAGE_SOUNDS]: "manageSounds",
  [ChatPermission.MANAGE_EVENTS]: "manageEvents",
  [ChatPermission.MANAGE_TOPICS]: "manageTopics",
  [ChatPermission.KICK]: "kick",
  [ChatPermission.BAN]: "ban",
  [ChatPermission.MODERATE_CALL]: "moderateCall",
};
