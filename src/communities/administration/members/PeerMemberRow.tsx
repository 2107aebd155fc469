/*
 * Renders one member of a chat with avatar, coloured name, badges and handle, and with a menu when
 * there is something to offer. The row finds out from the stores whether the member is the user or
 * the owner, and menuItems turns the permissions into entries. Choosing an entry only hands the
 * member to a callback of the parent, which does the work.
 */
import {
  type ChatParticipant,
  ChatPermission,
  type ChatRole,
} from "@proto/ulmera/v1/domain/chat_pb";
import { Ban, Crown, EllipsisVertical, Shield, UserMinus } from "lucide-react";
import type { CSSProperties, ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import type { ChatPermissions } from "@/derived/chats/permissions";
import { roleColor, rolesByIds, sortedRolesOf, topRoleColor } from "@/derived/chats/roles";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { IconButton } from "@/ui/controls/IconButton";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { asNamedInChat, canOwnChat, memberName, roleIdsOf, userIdOf } from "./member-names";

const texts = "ulmera.settings.peer.members";
/**
 * So many roles get a badge of their own; the others are summed up in one +n badge.
 */
const mostRoles = 2;

type Act = (member: ChatParticipant) => void;

type Props = {
  member: ChatParticipant;
  chatId: string;
  permissions: ChatPermissions;
  canRoles: boolean;
  onRolesOpen: Act;
  onKick: Act;
  onBan: Act;
  onTransfer: Act;
};

/** A member with their roles, and a menu of what the user may do about them. */
export function PeerMemberRow({ member, chatId, permissions, ...actions }: Props) {
  const translate = useTranslate();
  const { users, chats, selfId } = ulmera().stores;
  const userId = userIdOf(member);
  const user = useRow(users, userId);
  const isSelf = useValue(selfId) === userId;
  // This is about the member in the row, while permissions.isOwner below is about the user who
  // looks at it.
  const isOwner = uuidToString(useRow(chats, chatId)?.ownerUserId) === userId;
  const roleIds = roleIdsOf(member);
  // Five roles found give 3 and the badge +3. One role gives -1, which is why the badge asks for
  // more than zero.
  const more = rolesByIds(roleIds, permissions.roles).length - mostRoles;
  const colour = topRoleColor(roleIds, permissions.roles);
  const name = memberName(member, user);
  // Only the owner can pass the chat on, and only to a human account that isn't deleted. A user
  // who isn't loaded yet doesn't qualify.
  const canBeOwner = permissions.isOwner && canOwnChat(user);
  // Nothing is offered on oneself or on the owner, whatever the permissions say. An empty list
  // also takes away the menu button.
  const items =
    isSelf || isOwner ? [] : menuItems({ member, permissions, canBeOwner, ...actions }, translate);
  return (
    <div className="flex min-h-14 items-center gap-3 px-[16px] py-2">
      <UserAvatar user={user} size="sm" openProfile />
      <div className="min-w-0 flex-1">
        {/* One line: a badge that doesn't fit beside the name goes. */}
        <div className="flex h-5 flex-wrap items-center gap-x-1.5 overflow-hidden font-semibold text-sm *:max-w-full">
          <span
            style={colour ? ({ "--c": colour } as CSSProperties) : undefined}
            className={colour ? "ink min-w-0" : "min-w-0"}
          >
            <DisplayName user={asNamedInChat(member, user)} />
          </span>
          {isOwner && (
            <span className="rounded-full bg-primary-soft px-2 text-2xs text-primary-soft-foreground leading-5">
              {translate(`${texts}.owner`)}
            </span>
          )}
          {sortedRolesOf(roleIds, permissions.roles, mostRoles).map((role) => (
            <RoleBadge key={uuidToString(role.id)} role={role} />
          ))}
          {more > 0 && <QuietBadge>+{more}</QuietBadge>}
          {member.nickname && <QuietBadge>{member.nickname}</QuietBadge>}
        </div>
        {user?.handle && (
          <p className="truncate text-muted-foreground text-xs">{`@${user.handle}`}</p>
        )}
      </div>
      {items.length > 0 && (
        <ActionMenu
          mode="dropdown"
          title={name}
          items={items}
          trigger={<IconButton icon={<EllipsisVertical />} size="sm" aria-label={name} />}
        />
      )}
    </div>
  );
}

/**
 * The row passes its remaining props straight through: canRoles is picked out here, and the
 * callbacks stay together in on.
 */
function menuItems(
  {
    member,
    permissions,
    canBeOwner,
    canRoles,
    ...on
  }: Omit<Props, "chatId"> & {
    canBeOwner: boolean;
  },
  translate: ReturnType<typeof useTranslate>,
): readonly ActionMenuItem[] {
  const { can, canActOn } = permissions;
  // Asked about this one member. It gates roles, kick and ban, while the transfer depends on
  // canBeOwner alone.
  const mayAct = canActOn(userIdOf(member));
  const item = (
    action: "roles" | "transferOwnership" | "kick" | "ban",
    icon: ReactNode,
    run: Act,
    destructive = false,
  ): ActionMenuItem => ({
    kind: "action",
    icon,
    label: translate(`${texts}.actions.${action}`),
    destructive,
    onSelect: () => run(member),
  });
  // The order here is the order in the menu. Kick and ban share a group, so no line parts them.
  // Empty groups must go before the separators are added, or a line would stand with nothing above
  // or below it.
  const groups = [
    mayAct && canRoles ? [item("roles", <Shield />, on.onRolesOpen)] : [],
    canBeOwner ? [item("transferOwnership", <Crown />, on.onTransfer)] : [],
    [
      ...(mayAct && can(ChatPermission.KICK) ? [item("kick", <UserMinus />, on.onKick, true)] : []),
      ...(mayAct && can(ChatPermission.BAN) ? [item("ban", <Ban />, on.onBan, true)] : []),
    ],
  ].filter((group) => group.length > 0);
  // Each group but the first brings a separator before it: roles and kick give roles, separator,
  // kick.
  return groups.flatMap((group, index) =>
    index === 0 ? group : [{ kind: "separator" as const }, ...group],
  );
}

/**
 * The role's colour travels in --c for the ink class. A role without one gets the muted text
 * colour instead, and the ring follows the text in both cases.
 */
const RoleBadge = ({ role }: { role: ChatRole }) => (
  <span
    style={{ "--c": roleColor(role.color) ?? "currentColor" } as CSSProperties}
    className={`max-w-40 truncate rounded-sm px-1.5 text-2xs leading-4 inset-ring-1 inset-ring-current/60 ${role.color ? "ink" : "text-muted-foreground"}`}
  >
    {role.name}
  </span>
);

/**
 * For the count of further roles and for the nickname, which is cut when it is too long.
 */
const QuietBadge = ({ children }: { children: ReactNode }) => (
  <span className="max-w-40 truncate rounded-full bg-tint-pressed px-2 font-normal text-2xs text-muted-foreground leading-4">
    {children}
  </span>
);
