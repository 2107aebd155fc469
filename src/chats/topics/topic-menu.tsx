/*
 * Builds a topic's menu from the state at the moment of the call: the row gives title and pin
 * state, the permissions decide on settings and deletion. The chosen item then acts through the
 * client or hands over to the taker of administerChat.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { Pin, PinOff, Settings, Trash2 } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { chatRow } from "@/derived/chats/chat-list";
import { chatPermissions } from "@/derived/chats/permissions";
import { translate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { quietly } from "@/lib/quietly";
import { administerChat } from "@/shell/requests/chats";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import type { useConfirm } from "@/ui/overlays/ConfirmProvider";
import type { MenuOfRow } from "@/widgets/ListMenu";

const text = (name: KeyTail<"ulmera.left.forumTopics.contextMenu.">) =>
  translate(`ulmera.left.forumTopics.contextMenu.${name}`);

async function remove(topicId: string, confirm: ReturnType<typeof useConfirm>): Promise<void> {
  const isSure = await confirm({
    title: text("confirmDelete.title"),
    description: text("confirmDelete.description"),
    confirmLabel: text("deleteTopic"),
  });
  // A confirm answered with no ends here, before the client is asked for anything.
  if (isSure) quietly(ulmera().chats.delete(topicId));
}

/** What can be done with a topic. */
export function topicMenu(
  topicId: string,
  confirm: ReturnType<typeof useConfirm>,
): MenuOfRow | null {
  const client = ulmera();
  const row = chatRow(client, topicId).get();
  // Without a row there is no title or pin state to build from.
  if (!row) return null;
  const isManager = chatPermissions(topicId).get().can(ChatPermission.MANAGE_TOPICS);
  const isPinned = row.pinnedAtMs !== null;
  const items: ActionMenuItem[] = [];
  // The permission alone is not enough: while nobody has taken administerChat, the entry and its
  // separator are left out.
  if (isManager && administerChat.isTaken.get()) {
    const onSelect = () => administerChat({ chatId: topicId });
    items.push(
      { kind: "action", label: text("settings"), icon: <Settings />, onSelect },
      { kind: "separator" },
    );
  }
  items.push({
    kind: "action",
    label: text(isPinned ? "unpin" : "pin"),
    icon: isPinned ? <PinOff /> : <Pin />,
    // Uses the pin state read when the menu was built, so a click does what the label said even if
    // the pin has changed since.
    onSelect: () => quietly(client.chats.updateChatSettings(topicId, { pinned: !isPinned })),
  });
  if (isManager) {
    items.push({
      kind: "action",
      label: text("deleteTopic"),
      icon: <Trash2 />,
      destructive: true,
      onSelect: () => void remove(topicId, confirm),
    });
  }
  return { title: row.title, items };
}
