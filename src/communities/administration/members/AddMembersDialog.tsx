/*
 * Lets the user pick people and bots and brings them into a chat. The picker reports each click to
 * toggle, which keeps the choice as a list in the order of clicking; add then hands that list to
 * addAll. The choice lives outside the dialog's content, so closing keeps it, and only a round
 * that succeeded in full clears it. A failure leaves the dialog open with the same choice.
 */
import { type User, UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { useState } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { Button } from "@/ui/controls/Button";
import {
  DialogAction,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { toastError } from "@/ui/overlays/toast-error";
import { useFriendInvites } from "@/widgets/invite-friend/friend-invites";
import { InviteFriendDialogHost } from "@/widgets/invite-friend/InviteFriendDialogHost";
import { PeoplePicker } from "@/widgets/people-picker/PeoplePicker";

const texts = "ulmera.settings.peer.addMembers";
const idOf = ({ id }: User) => uuidToString(id) ?? "";

/** Invites people and adds bots, one after the other. */
async function addAll(chatId: string, chosen: readonly User[]) {
  const { bots, invites } = ulmera();
  let botCount = 0;
  // Each call is awaited before the next. The first that fails throws out of the loop: those after
  // it aren't asked, while those before it stay invited or added.
  for (const user of chosen) {
    if (user.kind === UserKind.BOT) {
      // Mind the order: here the user comes before the chat, in inviteUser below the chat comes
      // first.
      await bots.addToChat(idOf(user), chatId);
      botCount++;
    } else {
      await invites.inviteUser(chatId, idOf(user));
    }
  }
  // Reached only if all went well, so whoever isn't a bot was invited: 3 chosen with 1 bot give 2
  // invited.
  return { botCount, invitedCount: chosen.length - botCount };
}

type Props = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  chatId: string;
  existingMemberIds: readonly string[];
  /** Somebody was invited, or added. */
  onAdded?: () => void;
};

/** Chooses people to invite to a chat. Who closes it finds their choice again. */
export function AddMembersDialog({
  open,
  onOpenChange,
  chatId,
  existingMemberIds,
  onAdded,
}: Props) {
  const translate = useTranslate();
  // Whole users and not only ids, since addAll needs the kind of each.
  const [chosen, setChosen] = useState<readonly User[]>([]);
  const [isBusy, setBusy] = useState(false);
  const friend = useFriendInvites();
  const toggle = (user: User) => {
    // Compared by id, as the same user may come as another object from a later search. With A and
    // B chosen, B leaves one other, which is fewer than two, so B is taken out; C leaves both, so
    // C is appended.
    const others = chosen.filter((one) => idOf(one) !== idOf(user));
    setChosen(others.length < chosen.length ? others : [...chosen, user]);
  };
  const add = async () => {
    // The round takes a while, and a second one beside it would invite everybody twice.
    if (chosen.length === 0 || isBusy) return;
    setBusy(true);
    try {
      const { botCount, invitedCount } = await addAll(chatId, chosen);
      // People and bots are told apart, as the former are only invited while the latter are in the
      // chat already. A count of 0 gets no message.
      if (invitedCount > 0) toast.success(translate(`${texts}.invited`, { count: invitedCount }));
      if (botCount > 0) toast.success(translate(`${texts}.botsAdded`, { count: botCount }));
      onAdded?.();
      setChosen([]);
      onOpenChange(false);
    } catch (error) {
      pageLog("web", "error", "[AddMembers] inviteUser failed", { err: String(error) });
      toastError(`${texts}.failed`, error);
    }
    // Runs after success and failure alike, so that the user can try again.
    setBusy(false);
  };
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent fullscreen className="sm:max-w-[27rem]">
        <DialogHeader>
          <DialogTitle>{translate(`${texts}.title`)}</DialogTitle>
          <DialogDescription>{translate(`${texts}.description`)}</DialogDescription>
        </DialogHeader>
        <PeoplePicker
          client={ulmera()}
          gate="invite"
          selected={chosen}
          excludeIds={existingMemberIds}
          onSelect={toggle}
          autoFocus
          fill
        />
        {friend.visible && (
          <p className="flex items-center justify-between gap-3 text-muted-foreground text-sm">
            {translate("ulmera.invite.notInUlmera")}
            <Button variant="link" onClick={() => friend.setOpen(true)}>
              {translate("ulmera.invite.button")}
            </Button>
          </p>
        )}
        <DialogFooter pageHidden>
          <Button variant="ghost" disabled={isBusy} onClick={() => onOpenChange(false)}>
            {translate("ulmera.settings.peer.rights.cancel")}
          </Button>
          <DialogAction
            disabled={isBusy || chosen.length === 0}
            loading={isBusy}
            onClick={() => void add()}
          >
            {translate(`${texts}.add`, { count: chosen.length })}
          </DialogAction>
        </DialogFooter>
        <InviteFriendDialogHost open={friend.open} onOpenChange={friend.setOpen} />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
