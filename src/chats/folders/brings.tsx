/*
 * Connects requests for a new folder, made elsewhere in the app, to the dialog that fulfils them.
 * An offer takes each createFolder request and writes it to the shared newFolder value; the mount
 * reads that value and draws the lazily loaded dialog.
 */
import { clientValue } from "@/client/client-value";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyPart, PartPlace } from "@/shell/lazy-part";
import { createFolder } from "@/shell/requests/chats";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";

const NewFolderDialog = lazyPart(async () => (await import("./NewFolderDialog")).NewFolderDialog);

const newFolder = clientValue<{ isOpen: boolean; chatId?: string }>({ isOpen: false });

function NewFolderMount() {
  const { isOpen, chatId } = useValue(newFolder);
  if (!useOpenedOnce(isOpen)) return null;
  // Changes isOpen alone, so chatId stays in place as the dialog closes; the next request replaces
  // the whole value.
  const setOpen = (open: boolean) => newFolder.set({ ...newFolder.get(), isOpen: open });
  return (
    <PartPlace>
      <NewFolderDialog open={isOpen} onOpenChange={setOpen} initialChatId={chatId} />
    </PartPlace>
  );
}

export const brings: Brings = {
  mounts: [NewFolderMount],
  offers: [() => createFolder.take(({ chatId }) => newFolder.set({ isOpen: true, chatId }))],
};
