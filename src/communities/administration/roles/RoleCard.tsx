import type { ChatParticipant, ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { AtSign, Pencil, Trash2, UserPlus, X } from "lucide-react";
import { memo, type RefObject, useEffect, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import type { Readable } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { userIdOf } from "../members/member-names";
import { RoleName } from "./RoleName";
import type { RoleHolders } from "./use-role-holders";

const texts = "ulmera.settings.peer.roles";
/** About what fits into a card. Everybody in the chat may hold the role. */
const holdersAtOnce = 30;
/** So many before the last one that is drawn, others follow. */
const soonLast = 10;
const nobody: readonly ChatParticipant[] = [];

/** What is done with a role in a dialog of its own. */
export type RoleDialog = "editor" | "members" | "delete";

type Props = {
  role: ChatRole;
  $holders: Readable<RoleHolders>;
  canManage: boolean;
  /** The user holds all that the role allows. */
  canGive: boolean;
  onOpen: (opened: { dialog: RoleDialog; role: ChatRole }) => void;
  onTake: (member: ChatParticipant, role: ChatRole, isHeld: false) => void;
  /** Members whose roles are being changed. */
  busyIds: readonly string[];
};

/** One role, and those who hold it. Members who come page by page redraw only the cards of their roles. */
export const RoleCard = memo(function RoleCard({ role, $holders, ...props }: Props) {
  const { canManage, canGive, onOpen, onTake, busyIds } = props;
  const translate = useTranslate();
  const roleId = uuidToString(role.id) ?? "";
  const holders = useDerived(
    () => $holders.get().get(roleId) ?? nobody,
    [$holders, roleId],
    isSameList,
  );
  const list = useRef<HTMLUListElement>(null);
  const drawn = useDrawnHolders(list, holders);
  const open = (dialog: RoleDialog) => onOpen({ dialog, role });
  return (
    <li className="rounded-2xl bg-tint-rest px-[16px] py-2.5">
      <div className="flex min-h-9 flex-wrap items-center gap-x-2">
        <RoleName role={role} />
        {role.mentionable && <AtSign aria-hidden="true" className="size-4 text-muted-foreground" />}
        <span className="text-muted-foreground text-xs">
          {translate(`${texts}.permCount`, { count: role.permissions.length })}
        </span>
        {canManage && (
          <span className="ml-auto flex">
            <IconButton
              icon={<UserPlus />}
              size="sm"
              title={translate(`${texts}.addMembers`)}
              disabled={!canGive}
              onClick={() => open("members")}
            />
            <IconButton
              icon={<Pencil />}
              size="sm"
              title={translate(`${texts}.edit`)}
              onClick={() => open("editor")}
            />
            <IconButton
              icon={<Trash2 />}
              size="sm"
              variant="danger"
              title={translate(`${texts}.delete`)}
              disabled={!canGive}
              onClick={() => open("delete")}
            />
          </span>
        )}
      </div>
      {holders.length > 0 && (
        <ul
          ref={list}
          className={cn(
            // With room for the larger area that fingers get: few holders need no scrollbar.
            "-mt-1 -mb-1.5 flex max-h-45 flex-wrap gap-2 overflow-y-auto py-2.5",
            // The others will fill it: what stands below keeps its place.
            drawn.length < holders.length && "h-45",
          )}
        >
          {drawn.map((member) => (
            <Holder
              key={userIdOf(member)}
              member={member}
              role={role}
              onTake={canManage ? onTake : undefined}
              canTake={canGive && !busyIds.includes(userIdOf(member))}
            />
          ))}
        </ul>
      )}
    </li>
  );
});

/**
 * Those of a role's holders who are drawn: few ones all, of many as many as were looked at, and some more.
 * A chat has many roles, and a page of them shows three or four.
 */
function useDrawnHolders(
  list: RefObject<HTMLElement | null>,
  holders: readonly ChatParticipant[],
): readonly ChatParticipant[] {
  const [count, setCount] = useState(0);
  // What is drawn stays when many others join it.
  if (count === 0 && holders.length > 0 && holders.length <= holdersAtOnce) setCount(holdersAtOnce);
  useEffect(() => {
    if (count >= holders.length || !list.current) return;
    const watched = list.current.children[count - soonLast] ?? list.current;
    const observer = new IntersectionObserver((entries) => {
      if (entries.at(-1)?.isIntersecting) setCount(count + holdersAtOnce);
    });
    observer.observe(watched);
    return () => observer.disconnect();
  }, [list, holders, count]);
  return holders.slice(0, count);
}

type HolderProps = Pick<Props, "role"> & {
  member: ChatParticipant;
  onTake?: Props["onTake"];
  canTake: boolean;
};

const Holder = memo(function Holder({ member, role, onTake, canTake }: HolderProps) {
  const translate = useTranslate();
  const user = useRow(ulmera().stores.users, userIdOf(member));
  return (
    <li className="flex min-w-0 items-center gap-1.5 rounded-full bg-tint-hover pr-2.5 text-xs">
      <UserAvatar user={user} size="xs" openProfile />
      <DisplayName user={user} badgeSize="sm" />
      {onTake && (
        <IconButton
          icon={<X />}
          size="xs"
          shape="full"
          title={translate(`${texts}.removeMember`)}
          disabled={!canTake}
          onClick={() => onTake(member, role, false)}
          className="-mr-2"
        />
      )}
    </li>
  );
});
