/*
 * Lists the chat's roles as cards and opens a dialog for what is done with one: editing, choosing
 * members, deleting. Cards report the dialog and the role through onOpen, which is the setter of
 * the one state that says what is open. While rendering, that role is looked up again among the
 * current ones, so the dialogs work on its latest state. Holders reach the cards through one
 * shared readable, and taking a role from a member goes straight to change.
 */
import { ChatPermission, type ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { Plus } from "lucide-react";
import { useMemo, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { Button } from "@/ui/controls/Button";
import { SettingsPageBody } from "@/widgets/settings-shell/SettingsBlock";
import { AlertQuestion } from "../AlertQuestion";
import { useMembers } from "../members/use-members";
import { reportRefusal } from "../report-refusal";
import { mayGiveRole } from "./may-give-role";
import { RoleCard, type RoleDialog } from "./RoleCard";
import { RoleEditorDialog } from "./RoleEditorDialog";
import { RoleMembersDialog } from "./RoleMembersDialog";
import { holdersByRole, useRoleHolders } from "./use-role-holders";

const texts = "ulmera.settings.peer.roles";
/**
 * Ids are message objects, so they are compared as strings; two objects with the same id would not
 * be equal.
 */
const idOf = ({ id }: ChatRole) => uuidToString(id) ?? "";

/**
 * Without a role, the editor makes a new one.
 */
type Opened = { readonly dialog: RoleDialog; readonly role?: ChatRole };

/**
 * Takes the action first and returns the handler for its error: report("delete") logs "[roles]
 * delete failed".
 */
const report = (action: string) => (error: unknown) => reportRefusal(`[roles] ${action}`, error);

/**
 * Made once outside the component, so the hook below gets the same function at each render.
 */
const reportUnassigning = report("unassign");

type Props = { chatId: string; isForum: boolean };

/** What the chat's roles allow, and who holds them. */
export function RolesPage({ chatId, isForum }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const permissions = useChatPermissions(chatId);
  // Each role shows all who hold it.
  const loaded = useMembers(chatId, true);
  // Kept between renders: the cards are memoized, and a new readable each time would redraw them
  // all.
  const $holders = useMemo(() => holdersByRole(client, chatId), [client, chatId]);
  const canManage = permissions.can(ChatPermission.MANAGE_ROLES);
  // A single state, so no two dialogs are open at once.
  const [opened, setOpened] = useState<Opened | null>(null);
  const close = () => setOpened(null);

  // The cards call change with false, to take a role; giving it happens in the members dialog.
  const { busyIds, change } = useRoleHolders(chatId, reportUnassigning);
  // With nothing open both are undefined, and then no dialog below is drawn and no role is found.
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
            $holders={$holders}
            canManage={canManage}
            canGive={mayGiveRole(permissions, one)}
            onOpen={setOpened}
            onTake={change}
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
                  // Not awaited: the question needn't wait for the answer, and a refusal is logged
                  // and shown as a toast.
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
