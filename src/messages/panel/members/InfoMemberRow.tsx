/*
 * Draws one member of a chat as a button that opens their profile peek. The user's row gives name,
 * handle and custom status, while `standingOf` reads the roles and the owner from the chat's
 * community. The component is memoised and compares the standing field by field, so a change
 * elsewhere needn't redraw a row whose data stayed the same.
 */
import type { ChatParticipant, ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { type CSSProperties, memo } from "react";
import { ulmera } from "@/client/current-client";
import { communityIdOf } from "@/derived/chats/permissions";
import { roleColor, rolesByIds, sortedRolesOf } from "@/derived/chats/roles";
import { openProfilePeek } from "@/derived/people/profile-peek";
import { useTranslate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { shownChat } from "@/shell/navigation/peeks";
import { activeCustomStatus } from "@/text/presence";
import { focusRing } from "@/ui/controls/styles";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

/**
 * `standingOf` takes exactly two roles out of the sorted list. A higher number here would shrink
 * `more` without showing a further badge.
 */
const mostRoles = 2;

type Props = { member: ChatParticipant; chatId: string };

/** What the chat makes of one of its members. */
function standingOf({ userId, roleIds }: ChatParticipant, chatId: string) {
  // Roles are kept under the community's id, which for a topic is its forum's. If no community can
  // be told, the chat's own id is used.
  const { chats, chatRoles } = ulmera().stores;
  const communityId = communityIdOf(shownChat(chatId)) ?? chatId;
  const ids = roleIds.flatMap((id) => uuidToString(id) ?? []);
  const roles = chatRoles.get(communityId) ?? [];
  const [first, second] = sortedRolesOf(ids, roles, mostRoles);
  // The stored community is asked first; the chat as it is shown stands in when the store has
  // none.
  const ownerId = uuidToString((chats.get(communityId) ?? shownChat(chatId))?.ownerUserId);
  // With five known roles two are shown and `more` is 3; with one, the maximum keeps it at 0
  // instead of -1. The owner mark is for an owner without a role to show, and the null check keeps
  // two absent ids from counting as a match.
  return {
    first,
    second,
    more: Math.max(0, rolesByIds(ids, roles).length - mostRoles),
    isOwner: !first && ownerId !== null && ownerId === uuidToString(userId),
  };
}

/** A member: the name that the chat knows them by, their roles, and what they say of themselves. */
export const InfoMemberRow = memo(function InfoMemberRow({ member, chatId }: Props) {
  const translate = useTranslate();
  const userId = uuidToString(member.userId);
  const user = useRow(ulmera().stores.users, userId);
  const status = useDerived(() => activeCustomStatus(user, minuteClock.get()), [user]);
  // `standingOf` returns a new object on each run. Without `isSameRecord` an equal result would
  // still look like a change.
  const { first, second, more, isOwner } = useDerived(
    () => standingOf(member, chatId),
    [member, chatId],
    isSameRecord,
  );
  // An empty status text has to fall through to the handle, which `??` would not allow.
  const text = status?.text || (user?.handle ? `@${user.handle}` : "");
  return (
    <button
      type="button"
      onClick={() => userId && openProfilePeek(userId)}
      className={`flex h-13 w-full items-center gap-3 rounded-lg px-2 text-left hover:bg-tint-hover ${focusRing}`}
    >
      <UserAvatar user={user} size="sm" showPresence />
      <span className="min-w-0 flex-1">
        {/* What doesn't fit beside the name goes: into a second line, which nobody sees. */}
        <span className="flex h-5 flex-wrap gap-x-1.5 overflow-hidden font-semibold leading-5 *:max-w-full">
          <MemberName user={user} nickname={member.nickname} colour={roleColor(first?.color)} />
          {status?.emoji && <span className={emojiFont}>{status.emoji}</span>}
          {first && <RoleBadge role={first} />}
          {second && <RoleBadge role={second} />}
          {more > 0 && (
            <small className="font-normal text-muted-foreground text-xs leading-5">+{more}</small>
          )}
          {isOwner && (
            <small className="font-normal text-muted-foreground text-xs leading-5">
              {translate("ulmera.right.info.owner")}
            </small>
          )}
        </span>
        {text && <span className="block truncate text-muted-foreground text-xs">{text}</span>}
      </span>
    </button>
  );
});

type NameProps = { user: User | undefined; nickname: string | undefined; colour?: string };

/**
 * The nickname goes into a copy, so the user's record in the store isn't altered. It has no effect
 * until the user is known, because there is nothing to copy.
 */
function MemberName({ user, nickname, colour }: NameProps) {
  // Under another name they are still the same person, verified or not.
  const named = nickname && user ? { ...user, displayName: nickname, handle: "" } : user;
  return (
    <span
      style={colour ? ({ "--c": colour } as CSSProperties) : undefined}
      className={colour ? "ink" : undefined}
    >
      <DisplayName user={named} />
    </span>
  );
}

/**
 * A role without a usable colour takes that of the surrounding text, so `--c` is set either way.
 */
function RoleBadge({ role }: { role: ChatRole }) {
  return (
    <span
      style={{ "--c": roleColor(role.color) ?? "currentColor" } as CSSProperties}
      className="ink my-0.5 truncate rounded-sm ink-ground px-1.5 text-2xs leading-4"
    >
      {role.name}
    </span>
  );
}
