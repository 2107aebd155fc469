/*
 * Lists the join links of a chat to those who may manage invites, and lets them make and revoke
 * links. The right is checked in an outer component, so that the inner one, with its open dialog
 * or question, is unmounted when the right is lost. The list is derived from the invites store:
 * neither making nor revoking touches it here, and a row comes or goes when the store changes.
 */
import { ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { Info, Link2, Plus } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { toastError } from "@/ui/overlays/toast-error";
import { SettingsList, SettingsPageBody } from "@/widgets/settings-shell/SettingsBlock";
import { AlertQuestion } from "../AlertQuestion";
import { joinLinksOf } from "../chat-invites";
import { CreateInviteLinkDialog } from "./CreateInviteLinkDialog";
import { InviteLinkRow } from "./InviteLinkRow";
import { MissingRight } from "./MissingRight";

const texts = "ulmera.settings.peer.invites";

/** The links by which people join the chat. */
export function InviteLinksPage({ chatId }: { chatId: string }) {
  const canManage = useChatPermissions(chatId).can(ChatPermission.MANAGE_INVITES);
  return canManage ? <InviteLinks chatId={chatId} /> : <MissingRight right="manageInvites" />;
}

/** What it asks goes with the right to it. */
function InviteLinks({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const client = ulmera();
  const { chats, invites } = client.stores;
  // Stops only the making of new links. Those that exist are still listed and can be revoked.
  // While the chat isn't in the store, this is false.
  const isInviteOnly = useRow(chats, chatId)?.joinPolicy === JoinPolicy.INVITE_ONLY;
  const links = useDerived(() => joinLinksOf(invites, chatId), [invites, chatId], isSameList);
  const [isCreating, setCreating] = useState(false);
  // The link that the question below is about. Null means that nothing is asked.
  const [revokedId, setRevokedId] = useState<string | null>(null);

  const revoke = async (inviteId: string) => {
    try {
      // A link is revoked by the same call that turns down a join request: both are invites.
      await client.invites.decline(inviteId);
    } catch (error) {
      toastError(`${texts}.revokeFailed`, error);
    }
  };
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
      control={
        <Button disabled={isInviteOnly} onClick={() => setCreating(true)}>
          <Plus />
          {translate(`${texts}.create`)}
        </Button>
      }
    >
      {isInviteOnly && (
        <p className="flex gap-2.5 rounded-xl border border-border px-4 py-2.5 text-muted-foreground text-xs">
          <Info aria-hidden="true" className="size-4 shrink-0" />
          {translate(`${texts}.inviteOnlyNote`)}
        </p>
      )}
      {links.length === 0 ? (
        <EmptyState icon={<Link2 />} title={translate(`${texts}.empty`)} />
      ) : (
        <SettingsList>
          {links.map((invite) => {
            // Without a readable id there is nothing to revoke the link by, and no key for its
            // row, so it is left out.
            const id = uuidToString(invite.id);
            return (
              id && <InviteLinkRow key={id} invite={invite} onRevoke={() => setRevokedId(id)} />
            );
          })}
        </SettingsList>
      )}
      <CreateInviteLinkDialog chatId={chatId} open={isCreating} onOpenChange={setCreating} />
      <AlertQuestion
        question={
          revokedId === null
            ? null
            : {
                title: translate(`${texts}.confirmRevoke.title`),
                description: translate(`${texts}.confirmRevoke.description`),
                cancel: translate("ulmera.common.actions.cancel"),
                confirm: translate(`${texts}.revoke`),
                // revokedId is the value of this render. That onClose sets the state to null
                // doesn't change which link is revoked.
                onConfirm: () => void revoke(revokedId),
              }
        }
        onClose={() => setRevokedId(null)}
      />
    </SettingsPageBody>
  );
}
