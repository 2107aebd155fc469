/*
 * Shows everyone who has read a message, in a dialog steered by a store and not by props. The host
 * renders the dialog while `readersDialogStore` holds a message, so it can be opened from a menu
 * that is itself about to vanish. The dialog loads nothing: it reads the same entry of the readers
 * store as the item in the menu.
 */
import { ulmera } from "@/client/current-client";
import { openProfilePeek } from "@/derived/people/profile-peek";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { DialogBody, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import {
  closeReadersDialog,
  type MessageKey,
  readersDialogStore,
  readersKey,
  readersStore,
} from "./readers";

/** Stands once beside the open chat. */
export function ReadersDialogHost() {
  // Without a message this value is itself what gets rendered, and it draws nothing.
  const message = useValue(readersDialogStore);
  return message && <ReadersDialog message={message} />;
}

/** Everybody who has read a message. */
function ReadersDialog({ message }: { message: MessageKey }) {
  const translate = useTranslate();
  const readers = useRow(readersStore(ulmera()), readersKey(message));
  // In any state but "ready" the list is empty and the title counts 0.
  const userIds = readers?.status === "ready" ? readers.userIds : [];
  // Always `open`, since it is mounted only while it should be seen; closing goes through the
  // store.
  return (
    <ResponsiveDialog open onOpenChange={closeReadersDialog}>
      <ResponsiveDialogContent className="sm:max-w-88">
        <DialogTitle>
          {translate("ulmera.middle.bubble.context.readers", { count: userIds.length })}
        </DialogTitle>
        <DialogBody>
          <ul className="-mx-2">
            {userIds.map((userId) => (
              <li key={userId}>
                <ReaderRow userId={userId} />
              </li>
            ))}
          </ul>
        </DialogBody>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/**
 * Follows its own user, and shows a row even before that user is loaded.
 */
function ReaderRow({ userId }: { userId: string }) {
  const user = useRow(ulmera().stores.users, userId);
  return (
    <button
      type="button"
      onClick={() => {
        // The dialog is told to close before the profile opens, so that the two aren't asked to
        // stand open together.
        closeReadersDialog();
        openProfilePeek(userId);
      }}
      className={cn(
        "flex h-12 w-full items-center gap-3 rounded-xl px-2 text-left hover:bg-tint-hover active:bg-tint-pressed",
        focusRing,
      )}
    >
      <UserAvatar user={user} size="sm" showPresence />
      <DisplayName user={user} className="font-semibold" />
    </button>
  );
}
