import { Suspense } from "react";
import { lazyDialog } from "@/shell/lazy-part";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

const InviteFriendDialog = lazyDialog(
  async () => (await import("./InviteFriendDialog")).InviteFriendDialog,
);

/** The dialog that invites a friend, loaded when it is first opened. */
export const InviteFriendDialogHost = (props: Props) => (
  <Suspense>
    <InviteFriendDialog {...props} />
  </Suspense>
);
