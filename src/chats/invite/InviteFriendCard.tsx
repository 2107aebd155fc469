import { UserPlus } from "lucide-react";
import { AnimatePresence } from "motion/react";
import { useTranslate } from "@/i18n/i18n";
import { IconButton } from "@/ui/controls/IconButton";
import { Passing } from "@/ui/Passing";
import { useFriendInvites } from "@/widgets/invite-friend/friend-invites";
import { InviteFriendDialogHost } from "@/widgets/invite-friend/InviteFriendDialogHost";
import { InvitesLeft } from "@/widgets/invite-friend/InvitesLeft";

/** Offers to invite a friend, for as long as the user may. The open dialog outlives the offer. */
export function InviteFriendCard() {
  const t = useTranslate();
  const { visible, open, setOpen } = useFriendInvites();
  return (
    <>
      <AnimatePresence initial={false}>
        {visible && (
          <Passing
            from={{ height: 0, opacity: 0 }}
            ms={220}
            // A low window, or one with large text, has no room for more than the chats.
            className="overflow-clip [@container(height<32rem)]:hidden"
          >
            <div className="flex items-center gap-2.5 border-border border-b py-2 pr-2 pl-3.5">
              <span className="flex min-w-0 flex-1 flex-col text-sm">
                <b className="truncate font-semibold">{t("ulmera.invite.title")}</b>
                <InvitesLeft />
              </span>
              <IconButton
                icon={<UserPlus />}
                variant="solid"
                title={t("ulmera.invite.button")}
                onClick={() => setOpen(true)}
                className="size-9"
              />
            </div>
          </Passing>
        )}
      </AnimatePresence>
      <InviteFriendDialogHost open={open} onOpenChange={setOpen} />
    </>
  );
}
