/*
 * Finds a pending chat invitation in the stores and lets the user answer it. The hook picks the
 * invitation and the banner takes it as a prop, so the caller decides where it is shown. Accepting
 * goes straight to the service, while declining is confirmed first; both then run through one
 * function that blocks the buttons and reports failures.
 */
import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { displayNameOr } from "@/text/names";
import { Button } from "@/ui/controls/Button";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";

/** The invitation that the user has to this chat, if any. */
export function useInvitationTo(chatId: string): Invite | undefined {
  const { stores } = ulmera();
  // Invitations of other kinds are passed over before their value is read, as only a chatInvite
  // carries these fields. The first match wins if there are several, and the user's own id is
  // compared so that invitations sent to others don't count.
  return useDerived(() => {
    const selfId = stores.selfId.get();
    return [...stores.invites.values()].find(
      ({ kind }) =>
        kind.case === "chatInvite" &&
        uuidToString(kind.value.chatId) === chatId &&
        uuidToString(kind.value.toUserId) === selfId,
    );
  }, [chatId, stores]);
}

/** Asks whether the user wants to belong to the channel. */
export function InvitationBanner({ invite }: { invite: Invite }) {
  const translate = useTranslate();
  const confirm = useConfirm();
  const { stores, invites } = ulmera();
  const [isBusy, setBusy] = useState(false);
  const inviteId = uuidToString(invite.id) ?? "";
  const { kind } = invite;
  // Null for another kind of invitation; the name in the text then falls back to an empty one.
  const inviterId = kind.case === "chatInvite" ? uuidToString(kind.value.fromUserId) : null;
  const inviter = useRow(stores.users, inviterId);

  // The error is caught here, so the line after it runs either way and the buttons work again
  // after a failure. Success doesn't hide the banner: that is up to whoever passes the invitation.
  const answer = async (how: "accept" | "decline") => {
    setBusy(true);
    try {
      await invites[how](inviteId);
    } catch (error) {
      // The key is built from the answer: "accept" gives acceptFailed, "decline" gives
      // declineFailed. Renaming either answer breaks both this key and the method looked up by it.
      toastError(`ulmera.left.notifications.errors.${how}Failed`, error);
    }
    setBusy(false);
  };
  // The buttons aren't blocked while the question is open, only once the answer is on its way.
  const decline = async () => {
    const isSure = await confirm({
      title: translate("ulmera.confirm.declineInvite.title"),
      description: translate("ulmera.confirm.declineInvite.description"),
      confirmLabel: translate("ulmera.confirm.declineInvite.confirm"),
    });
    if (isSure) await answer("decline");
  };
  return (
    <div className="flex flex-wrap items-center justify-end gap-2 p-1">
      <p className="min-w-48 flex-1 px-2">
        {translate("ulmera.middle.invite.pending", { name: displayNameOr(inviter, "") })}
      </p>
      <Button variant="ghost" disabled={isBusy} onClick={() => void decline()}>
        {translate("ulmera.middle.invite.decline")}
      </Button>
      <Button disabled={isBusy} onClick={() => void answer("accept")}>
        {translate("ulmera.middle.invite.accept")}
      </Button>
    </div>
  );
}
