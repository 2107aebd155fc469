/*
 * Lists who asked to join a chat and lets those who may manage invites accept or decline them.
 * Accepting goes straight to answer; declining passes through a confirmation first and then takes
 * the same way. One busyId serves the whole page, so while one answer is under way clicks on other
 * rows do nothing. An answered request isn't removed here: the list is derived from the invites
 * store and follows it.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { Check, UserPlus, X } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { Button, type ButtonProps } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsBlock, SettingsList } from "@/widgets/settings-shell/SettingsBlock";
import { joinRequestsOf } from "../chat-invites";
import { MissingRight } from "./MissingRight";

const texts = "ulmera.settings.peer.requests";

/** Lets people in who asked for it, or not; one after the other. */
export function JoinRequestsPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const confirm = useConfirm();
  const client = ulmera();
  const { invites } = client.stores;
  const canManage = useChatPermissions(chatId).can(ChatPermission.MANAGE_INVITES);
  const requests = useDerived(() => joinRequestsOf(invites, chatId), [invites, chatId], isSameList);
  // The request being answered, or null. It also tells which row to draw as busy.
  const [busyId, setBusyId] = useState<string | null>(null);
  // Comes after all the hooks, as the right can be lost or gained while the page is open and React
  // needs the same hooks each time.
  if (!canManage) return <MissingRight right="manageInvites" />;

  const answer = async (id: string, action: "accept" | "decline") => {
    if (busyId !== null) return;
    setBusyId(id);
    try {
      // The action is the name of the method as well. Calling it on client.invites keeps its
      // "this".
      await client.invites[action](id);
    } catch (error) {
      const failure = action === "accept" ? "approveFailed" : "rejectFailed";
      toastError(`${texts}.errors.${failure}`, error);
    }
    // Reached after a failure too; otherwise one failed answer would block all further ones.
    setBusyId(null);
  };
  const reject = async (id: string) => {
    // Checked before asking, so that no question opens whose answer would then be dropped.
    if (busyId !== null) return;
    const isSure = await confirm({
      title: translate("ulmera.confirm.rejectRequest.title"),
      description: translate("ulmera.confirm.rejectRequest.description"),
      confirmLabel: translate("ulmera.confirm.rejectRequest.confirm"),
    });
    // Whoever cancels leaves the request as it was: it stays in the list and can be answered
    // later.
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
        <SettingsList>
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
        </SettingsList>
      )}
    </SettingsBlock>
  );
}

/**
 * isBusy is true only in the row whose answer is under way. The other rows keep their buttons
 * enabled, and the page ignores their clicks.
 */
type RowProps = { request: Invite; isBusy: boolean; onAccept: () => void; onReject: () => void };

function RequestRow({ request, isBusy, onAccept, onReject }: RowProps) {
  const translate = useTranslate();
  // Set on the name and the message together, so a screen reader can tell whose request a button
  // belongs to, and what they wrote.
  const id = useId();
  const { kind, message } = request;
  // Only a join request names who asked. For another kind of invite the id is null, and no user is
  // looked up by it.
  const userId = kind.case === "chatJoinRequest" ? uuidToString(kind.value.fromUserId) : null;
  const user = useRow(ulmera().stores.users, userId);
  const actions = "ulmera.left.notifications.actions";
  return (
    <li className="flex min-h-16 items-center gap-3 py-2.5">
      <UserAvatar user={user} size="md" openProfile />
      <div id={id} className="min-w-0 flex-1">
        <DisplayName user={user} className="font-semibold text-sm" />
        {message && <p className="break-words text-muted-foreground text-xs">{message}</p>}
      </div>
      <span className="ml-auto flex gap-1.5 max-sm:flex-row-reverse">
        <AnswerButton
          label={translate(`${actions}.decline`)}
          icon={<X />}
          variant="ghost"
          disabled={isBusy}
          aria-describedby={id}
          onClick={onReject}
        />
        <AnswerButton
          label={translate(`${actions}.accept`)}
          icon={<Check />}
          variant="soft"
          disabled={isBusy}
          aria-describedby={id}
          onClick={onAccept}
        />
      </span>
    </li>
  );
}

/** Beside a message there is no room for words on a phone. */
function AnswerButton({ label, icon, ...props }: ButtonProps & { label: string; icon: ReactNode }) {
  // The label isn't lost on a phone: it becomes the aria-label of the round icon button, so the
  // button has the same name in both forms.
  const isPhone = useWindowSizeClass() === "compact";
  if (!isPhone) return <Button {...props}>{label}</Button>;
  // Gives the ghost variant a visible circle. For other variants this is false, which cn skips,
  // and they keep their own background.
  const ground = props.variant === "ghost" && "bg-tint-hover";
  return (
    <Button
      {...props}
      size="icon"
      aria-label={label}
      className={cn("size-11 rounded-full", ground)}
    >
      {icon}
    </Button>
  );
}
