/*
 * Keeps the latest request to add people in one client-wide value and shows the dialog for it.
 * takeAddMembers leads requests into that value, the host reads it, and closing the dialog sets it
 * back to null.
 */
import { Suspense } from "react";
import { clientValue } from "@/client/client-value";
import { useValue } from "@/lib/store/hooks";
import { lazyDialog } from "@/shell/lazy-part";
import { addMembers } from "@/shell/requests/chats";
import { useStillShown } from "@/ui/overlays/use-still-shown";

const AddMembersDialog = lazyDialog(
  async () => (await import("./AddMembersDialog")).AddMembersDialog,
);

type Detail = Parameters<typeof addMembers>[0];
const asked = clientValue<Detail | null>(null);

export const takeAddMembers = () => addMembers.take((detail) => asked.set(detail));

/** The dialog that invites people, for whoever asks for it. */
export function AddMembersHost() {
  const detail = useValue(asked);
  // The dialog's contents come from here while open follows detail, so it can close with a chat
  // still in it.
  const shown = useStillShown(detail);
  if (!shown) return null;
  return (
    <Suspense>
      <AddMembersDialog
        key={shown.chatId}
        open={detail !== null}
        onOpenChange={(open) => open || asked.set(null)}
        chatId={shown.chatId}
        existingMemberIds={[...shown.memberIds]}
        onAdded={shown.afterAdding}
      />
    </Suspense>
  );
}
