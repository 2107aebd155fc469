import {
  type ChatParticipant,
  ChatPermission,
  type ChatRole,
} from "@proto/ulmera/v1/domain/chat_pb";
import { AtSign, Pencil, Plus, Trash2, UserPlus, X } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsPageBody } from "@/widgets/settings-shell/SettingsBlock";
import { AlertQuestion } from "../AlertQuestion";
import { roleIdsOf, userIdOf } from "../members/member-names";
import { useMembers } from "../members/use-members";
import { reportRefusal } from "../report-refusal";
import { mayGiveRole } from "./may-give-role";
import { RoleEditorDialog } from "./RoleEditorDialog";
import { RoleMembersDialog } from "./RoleMembersDialog";
import { RoleName } from "./RoleName";
import { useRoleHolders } from "./use-role-holders";

const texts = "ulmera.settings.peer.roles";
const idOf = ({ id }: ChatRole) => uuidToString(id) ?? "";

type Opened = { readonly dialog: "editor" | "members" | "delete"; readonly role?: ChatRole };

const report = (action: string) => (error: unknown) => reportRefusal(`[roles] ${action}`, error);

type Props = { chatId: string; isForum: boolean };

/** What the chat's roles allow, and who holds them. */
export function RolesPage({ chatId, isForum }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const permissions = useChatPermissions(chatId);
  // Each role shows all who hold it.
  const loaded = useMembers(chatId, true);
  const { members } = loaded;
  const canManage = permissions.can(ChatPermission.MANAGE_ROLES);
  const [opened, setOpened] = useState<Opened | null>(null);
  const close = () => setOpened(null);

  const { busyIds, change } = useRoleHolders(chatId, report("unassign"));
  const { dialog, role } = opened ?? {};
  /** Others may change or delete the role meanwhile. */
  const current = permissions.roles.find((one) => role && idOf(one) === idOf(role));
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
      control={
        canManage && (
          <Button onClick={() => setOpened({ dialog: "editor" })}>
            <Plus />
            {translate(`${texts}.create`)}
          </Button>
        )
      }
    >
      {permissions.roles.length === 0 && (
        <p className="py-6 text-center text-muted-foreground text-sm">
          {translate("ulmera.settings.peer.memberRoles.empty")}
        </p>
      )}
      <ul className="flex flex-col gap-3">
        {permissions.roles.map((one) => (
          <RoleCard
            key={idOf(one)}
            role={one}
            holders={members.filter((member) => roleIdsOf(member).includes(idOf(one)))}
            canManage={canManage}
            canGive={mayGiveRole(permissions, one)}
            onOpen={(name) => setOpened({ dialog: name, role: one })}
            onTake={(member) => void change(member, one, false)}
            busyIds={busyIds}
          />
        ))}
      </ul>
      {dialog === "editor" && (
        <RoleEditorDialog
          chatId={chatId}
          // Of one that somebody deleted the editor keeps the last state: saving says that it's gone.
          role={current ?? role}
          isForum={isForum}
          canManage={canManage}
          onClose={close}
        />
      )}
      {dialog === "members" && current && (
        <RoleMembersDialog chatId={chatId} role={current} loaded={loaded} onClose={close} />
      )}
      <AlertQuestion
        question={
          dialog === "delete" && current
            ? {
                title: translate(`${texts}.delete`),
                description: translate(`${texts}.deleteConfirm`, { name: current.name }),
                cancel: translate(`${texts}.cancel`),
                confirm: translate(`${texts}.delete`),
                onConfirm: () => {
                  client.chats.deleteRole(chatId, idOf(current)).catch(report("delete"));
                },
              }
            : null
        }
        onClose={close}
      />
    </SettingsPageBody>
  );
}

type CardProps = {
  role: ChatRole;
  holders: readonly ChatParticipant[];
  canManage: boolean;
  /** The user holds all that the role allows. */
  canGive: boolean;
  onOpen: (dialog: Opened["dialog"]) => void;
  onTake: (member: ChatParticipant) => void;
  /** Members whose roles are being changed. */
  busyIds: readonly string[];
};

function RoleCard({ role, holders, canManage, canGive, onOpen, onTake, busyIds }: CardProps) {
  const translate = useTranslate();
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
              onClick={() => onOpen("members")}
            />
            <IconButton
              icon={<Pencil />}
              size="sm"
              title={translate(`${texts}.edit`)}
              onClick={() => onOpen("editor")}
            />
            <IconButton
              icon={<Trash2 />}
              size="sm"
              variant="danger"
              title={translate(`${texts}.delete`)}
              disabled={!canGive}
              onClick={() => onOpen("delete")}
            />
          </span>
        )}
      </div>
      {holders.length > 0 && (
        <ul className="mt-1.5 mb-1 flex max-h-40 flex-wrap gap-2 overflow-y-auto">
          {holders.map((member) => (
            <Holder
              key={userIdOf(member)}
              userId={userIdOf(member)}
              onTake={canManage ? () => onTake(member) : undefined}
              canTake={canGive && !busyIds.includes(userIdOf(member))}
            />
          ))}
        </ul>
      )}
    </li>
  );
}

type HolderProps = { userId: string; onTake?: () => void; canTake: boolean };

function Holder({ userId, onTake, canTake }: HolderProps) {
  const translate = useTranslate();
  const user = useRow(ulmera().stores.users, userId);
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
          onClick={onTake}
          className="-mr-2"
        />
      )}
    </li>
  );
}
