import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { UserPlus } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsBlock, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import { joinRequestsOf } from "../chat-invites";

const texts = "ulmera.settings.peer.requests";

/** Lets people in who asked for it, or not; one after the other. */
export function JoinRequestsPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const confirm = useConfirm();
  const client = ulmera();
  const { invites } = client.stores;
  const canManage = useChatPermissions(chatId).can(ChatPermission.MANAGE_INVITES);
  const requests = useDerived(() => joinRequestsOf(invites, chatId), [invites, chatId], isSameList);
  const [busyId, setBusyId] = useState<string | null>(null);
  if (!canManage) return null;

  const answer = async (id: string, action: "accept" | "decline") => {
    if (busyId !== null) return;
    setBusyId(id);
    try {
      await client.invites[action](id);
    } catch (error) {
      const failure = action === "accept" ? "approveFailed" : "rejectFailed";
      toastError(`${texts}.errors.${failure}`, error);
    }
    setBusyId(null);
  };
  const reject = async (id: string) => {
    if (busyId !== null) return;
    const isSure = await confirm({
      title: translate("ulmera.confirm.rejectRequest.title"),
      description: translate("ulmera.confirm.rejectRequest.description"),
      confirmLabel: translate("ulmera.confirm.rejectRequest.confirm"),
    });
    if (isSure) await answer(id, "decline");
  };
  return (
    <SettingsBlock
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      {requests.length === 0 ? (
        <EmptyState icon={<UserPlus />} title={translate(`${texts}.empty`)} />
      ) : (
        <SettingsRows>
          {requests.map((request) => {
            const id = uuidToString(request.id) ?? "";
            return (
              <RequestRow
                key={id}
                request={request}
                isBusy={busyId === id}
                onAccept={() => void answer(id, "accept")}
                onReject={() => void reject(id)}
              />
            );
          })}
        </SettingsRows>
      )}
    </SettingsBlock>
  );
}

type RowProps = { request: Invite; isBusy: boolean; onAccept: () => void; onReject: () => void };

function RequestRow({ request, isBusy, onAccept, onReject }: RowProps) {
  const translate = useTranslate();
  const { kind, message } = request;
  const userId = kind.case === "chatJoinRequest" ? uuidToString(kind.value.fromUserId) : null;
  const user = useRow(ulmera().stores.users, userId);
  const actions = "ulmera.left.notifications.actions";
  return (
    <div className="flex min-h-16 flex-wrap items-center gap-x-3 gap-y-2 py-2.5">
      <UserAvatar user={user} size="md" openProfile />
      <div className="min-w-0 flex-1 basis-40">
        <DisplayName user={user} className="font-semibold text-sm" />
        {message && <p className="break-words text-muted-foreground text-xs">{message}</p>}
      </div>
      <span className="ml-auto flex gap-1.5">
        <Button variant="ghost" disabled={isBusy} onClick={onReject}>
          {translate(`${actions}.decline`)}
        </Button>
        <Button variant="soft" disabled={isBusy} onClick={onAccept}>
          {translate(`${actions}.accept`)}
        </Button>
      </span>
    </div>
  );
}
