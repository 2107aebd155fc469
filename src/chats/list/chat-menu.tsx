/*
 * Builds the menu of a chat from its current row: which entries there are, what they are called
 * and what they send. `chatMenu` reads the row once and `itemsOf` puts the entries together, so
 * labels and handlers describe the chat as it was when the menu was made. Most requests go through
 * `run`, which reports a failure as a toast; entries that can't be taken back go through `asked`
 * first.
 */
import {
  Archive,
  ArchiveRestore,
  Ban,
  Bell,
  BellOff,
  CheckCheck,
  Folder,
  FolderPlus,
  LogOut,
  Pin,
  PinOff,
  Trash2,
  UserMinus,
  UserPlus,
} from "lucide-react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { chatRow } from "@/derived/chats/chat-list";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { folderUiPrefs, setArchiveHidden } from "@/derived/chats/folder-prefs";
import { foldersInOrder } from "@/derived/chats/folder-tabs";
import { translate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { uuidToString } from "@/schema/ids";
import { closeWhile } from "@/shell/links/show-chat";
import { createFolder } from "@/shell/requests/chats";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import type { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import type { MenuOfRow } from "@/widgets/ListMenu";
import { muteEntries } from "@/widgets/mute-entries";
import { markChatRead } from "./mark-read";
import { putInFolder } from "./put-in-folder";

const text = (name: KeyTail<"ulmera.left.chatListItem.contextMenu.">) =>
  translate(`ulmera.left.chatListItem.contextMenu.${name}`);

const questions = {
  block: "confirmBlock",
  leave: "confirmLeave",
  delete: "confirmDelete",
} as const;

const separator: ActionMenuItem = { kind: "separator" };

/** What goes wrong is said; everything stays as it was. */
const run = (work: Promise<unknown>) =>
  void work.catch((error) => toastError("ulmera.left.chatMenu.failed", error));

async function archive({ chatId, isArchived }: ChatListRow): Promise<void> {
  // Waiting comes first, so a failed update throws past the notice and `run` reports it instead.
  // `isArchived` still holds the old state: true here means that the chat has just been taken out
  // of the archive, which needs no notice.
  await ulmera().chats.updateChatSettings(chatId, { isArchived: !isArchived });
  if (isArchived || !folderUiPrefs.get().archiveHidden) return;
  toast(translate("ulmera.left.archive.archivedWhileHidden"), {
    action: {
      label: translate("ulmera.left.archive.show"),
      onClick: () => setArchiveHidden(false),
    },
  });
}

/** A check for each folder. */
function folderEntries(chatId: string): ActionMenuItem[] {
  const client = ulmera();
  return foldersInOrder(client.stores).map(([folderId, { title, emoji, chatIds }]) => {
    // Ids are compared as strings, since two id objects with the same bytes aren't equal to each
    // other.
    const isIn = chatIds.some((id) => uuidToString(id) === chatId);
    return {
      kind: "check",
      label: emoji ? `${emoji} ${title}` : title,
      checked: isIn,
      keepOpen: true,
      // The wanted state is passed, not a request to toggle, and it is fixed when the menu is
      // built.
      onSelect: () => run(putInFolder(client, folderId, chatId, !isIn)),
    };
  });
}

type Confirm = ReturnType<typeof useConfirm>;

/** What can be done with a chat of the list. `confirm` asks before what can't be taken back. */
export function chatMenu(chatId: string, confirm: Confirm): MenuOfRow | null {
  const row = chatRow(ulmera(), chatId).get();
  // Without a row there is no menu, and the null is handed on.
  return row && { title: row.title, items: itemsOf(row, confirm) };
}

function itemsOf(row: ChatListRow, confirm: Confirm): readonly ActionMenuItem[] {
  const { chat, chatId, isArchived, isContact, isMuted, peerKind, pinnedAtMs } = row;
  const client = ulmera();
  const { chats, stores, users } = client;
  // Only a private chat gives a `peerId`. The contact and block entries hang on it, so a bot gets
  // neither, though it is a direct chat as well.
  const peerId = peerKind === "private" ? uuidToString(row.peerUser?.id) : null;
  const isOwner = uuidToString(chat.ownerUserId) === stores.selfId.get();
  const action = (
    name: Parameters<typeof text>[0],
    icon: React.ReactNode,
    onSelect: () => void,
  ): ActionMenuItem => ({ kind: "action", label: text(name), icon, onSelect });
  const asked = (
    name: keyof typeof questions,
    icon: React.ReactNode,
    work: () => void,
  ): ActionMenuItem => {
    // `work` is a function so that the request starts only after a yes; a promise passed in its
    // place would already be running while the question is open.
    const ask = async () => {
      const isSure = await confirm({
        title: text(`${questions[name]}.title`),
        description: text(`${questions[name]}.description`),
        confirmLabel: text(name),
      });
      if (isSure) work();
    };
    const onSelect = () => void ask();
    return { kind: "action", label: text(name), icon, destructive: true, onSelect };
  };
  const isPinned = pinnedAtMs !== null;
  const pin = action(isPinned ? "unpin" : "pin", isPinned ? <PinOff /> : <Pin />, () =>
    run(chats.updateChatSettings(chatId, { pinned: !isPinned })),
  );
  // Saved messages stop here, so none of the entries below can appear for them.
  if (peerKind === "saved") return [pin];

  // Null lifts the mute; the entries of the mute group pass the time until which it lasts.
  const mute = (mutedUntilMs: bigint | number | null) =>
    run(chats.updateChatSettings(chatId, { mutedUntilMs }));
  const items: ActionMenuItem[] = [pin];
  if (row.unreadCount > 0) {
    items.push(action("markRead", <CheckCheck />, () => run(markChatRead(row, client))));
  }
  items.push(
    isMuted
      ? action("unmute", <Bell />, () => mute(null))
      : { kind: "group", label: text("mute"), icon: <BellOff />, items: muteEntries(mute) },
    action(
      isArchived ? "unarchive" : "archive",
      isArchived ? <ArchiveRestore /> : <Archive />,
      () => run(archive(row)),
    ),
  );
  if (peerId !== null) {
    items.push(
      isContact
        ? action("removeContact", <UserMinus />, () => run(users.removeContact(peerId)))
        : action("addContact", <UserPlus />, () => run(users.addContact(peerId))),
    );
  }
  const folders = folderEntries(chatId);
  // The separator divides the folders from "newFolder" and is left out when there are no folders
  // to divide.
  if (folders.length > 0) folders.push(separator);
  folders.push(action("newFolder", <FolderPlus />, () => createFolder({ chatId })));
  items.push({ kind: "group", label: text("folder"), icon: <Folder />, items: folders });

  // The destructive entries are gathered apart, so that the separator before them is added only if
  // there are some. Someone else's bot has none, and its menu ends with the folders.
  const last: ActionMenuItem[] = [];
  if (peerId !== null) last.push(asked("block", <Ban />, () => run(users.block(peerId))));
  // An owner is offered deletion below in place of leaving.
  if (!["private", "bot"].includes(peerKind) && !isOwner) {
    last.push(
      asked("leave", <LogOut />, () => {
        // The request is already on its way when `closeWhile` gets its promise, so the chat can
        // close at once and come back if the request is refused.
        run(closeWhile(chatId, chats.leave(chatId)));
      }),
    );
  }
  if (isOwner) {
    last.push(
      asked("delete", <Trash2 />, () => {
        run(closeWhile(chatId, chats.delete(chatId)));
      }),
    );
  }
  return last.length > 0 ? [...items, separator, ...last] : items;
}
