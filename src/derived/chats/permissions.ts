import {
  type Chat,
  ChatKind,
  ChatPermission,
  type ChatRole,
} from "@proto/ulmera/v1/domain/chat_pb";
import { type ClientStores, clientAtom } from "@/client/current-client";
import { derived } from "@/lib/store/derived";
import { useValue } from "@/lib/store/hooks";
import type { Readable } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import type { Maybe } from "@/text/records";
import { derivedByKey, perClient } from "../per-client";
import { rolesByIds } from "./roles";

/** What the signed-in user may do in one chat. */
export type ChatPermissions = {
  /** The rights of all roles that the user holds. The owner needs none of them. */
  readonly effective: ReadonlySet<ChatPermission>;
  can(right: ChatPermission): boolean;
  readonly isOwner: boolean;
  readonly ownerId: string | null;
  /** All roles of the chat, as far as they are loaded. */
  readonly roles: readonly ChatRole[];
  readonly myRoleIds: readonly string[];
  /** The chat has something to administrate for the user. */
  readonly canManageAnything: boolean;
  /** Whether the user may act on another member at all; which way, says the right for it. */
  canActOn(userId: string): boolean;
};

export const DEFAULT_CHAT_PERMISSIONS: ChatPermissions = {
  effective: new Set(),
  can: () => false,
  isOwner: false,
  ownerId: null,
  roles: [],
  myRoleIds: [],
  canManageAnything: false,
  canActOn: () => false,
};

export const ADMIN_LIKE_PERMISSIONS: readonly ChatPermission[] = [
  ChatPermission.MANAGE_CHAT,
  ChatPermission.MANAGE_ROLES,
  ChatPermission.MANAGE_TOPICS,
  ChatPermission.MANAGE_SOUNDS,
  ChatPermission.MANAGE_INVITES,
  ChatPermission.MANAGE_EVENTS,
  ChatPermission.KICK,
  ChatPermission.BAN,
  ChatPermission.MODERATE_CALL,
];

export const permissionsOfRoles = (
  roleIds: readonly string[],
  roles: readonly ChatRole[],
): ReadonlySet<ChatPermission> =>
  new Set(rolesByIds(roleIds, roles).flatMap(({ permissions }) => permissions));

export const hasPermission = (
  rights: ReadonlySet<ChatPermission>,
  right: ChatPermission,
  isOwner = false,
): boolean => isOwner || rights.has(right);

export const isAdminLike = (rights: ReadonlySet<ChatPermission>, isOwner = false): boolean =>
  isOwner || ADMIN_LIKE_PERMISSIONS.some((right) => rights.has(right));

/** The chat whose owner, roles and members count: for a topic its forum. */
export const communityIdOf = (chat: Maybe<Chat>): string | null =>
  uuidToString(chat?.kind === ChatKind.TOPIC ? chat.parentChatId : chat?.id);

function permissionsIn(chatId: string, stores: ClientStores): ChatPermissions {
  const ruledId = communityIdOf(stores.chats.get(chatId)) ?? chatId;
  const roles = stores.chatRoles.get(ruledId) ?? [];
  const myRoleIds = (stores.chatMe.get(ruledId)?.roleIds ?? []).flatMap(
    (roleId) => uuidToString(roleId) ?? [],
  );
  const ownerId = uuidToString(stores.chats.get(ruledId)?.ownerUserId);
  const isOwner = ownerId !== null && ownerId === stores.selfId.get();
  const effective = permissionsOfRoles(myRoleIds, roles);
  return {
    effective,
    can: (right) => hasPermission(effective, right, isOwner),
    isOwner,
    ownerId,
    roles,
    myRoleIds,
    canManageAnything: isAdminLike(effective, isOwner),
    canActOn: (userId) => userId !== ownerId && (isOwner || effective.size > 0),
  };
}

const permissionsOf = perClient((stores) =>
  derivedByKey((chatId) => permissionsIn(chatId, stores)),
);

const noPermissions = derived(() => DEFAULT_CHAT_PERMISSIONS);

/** None without a chat, and while nobody is signed in. */
export function chatPermissions(chatId: string | null | undefined): Readable<ChatPermissions> {
  const client = clientAtom.get();
  return client && chatId ? permissionsOf(client)(chatId) : noPermissions;
}

export const useChatPermissions = (chatId: string | null | undefined): ChatPermissions =>
  useValue(chatPermissions(chatId));
