/*
 * Turns the user's permissions and the mute state of one forum into a list of menu entries. The
 * list is built anew on each render, in the order topic, mute, manage, leave, and an entry that
 * the user can't use is left out rather than disabled. Muting and leaving go straight to the
 * client's chats, while creating a topic and managing are handed to whatever useTaken gives for
 * them.
 */
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { Bell, BellOff, LogOut, Plus, Settings } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { quietly } from "@/lib/quietly";
import { useDerived } from "@/lib/store/hooks";
import { closeWhile } from "@/shell/links/show-chat";
import { administerChat, createTopic } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";
import { isMuted } from "@/text/chat-names";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import { muteEntries } from "@/widgets/mute-entries";

/** What can be done with an open forum. */
export function useForumMenu(forumId: string): readonly ActionMenuItem[] {
  const translate = useTranslate();
  const confirm = useConfirm();
  const { chats, stores } = ulmera();
  const { can, canManageAnything, isOwner } = useChatPermissions(forumId);
  // Stores and forum are both dependencies, so another forum gets its own answer.
  const isQuiet = useDerived(() => isMuted(stores.chatSettings.get(forumId)), [stores, forumId]);
  const [addTopic, administer] = [useTaken(createTopic), useTaken(administerChat)];

  const text = (name: KeyTail<"ulmera.left.forumTopics.menu.">) =>
    translate(`ulmera.left.forumTopics.menu.${name}`);
  // Null lifts the mute; a time from one of the muteEntries sets it.
  const mute = (mutedUntilMs: number | bigint | null) =>
    quietly(chats.updateChatSettings(forumId, { mutedUntilMs }));
  const leave = async () => {
    const isSure = await confirm({
      title: text("confirmLeave.title"),
      description: text("confirmLeave.description"),
      confirmLabel: text("leave"),
    });
    if (!isSure) return;
    // The request is already under way when closeWhile gets its promise. A failure ends in a toast
    // here, so callers needn't catch it.
    closeWhile(forumId, chats.leave(forumId)).catch((error) =>
      toastError("ulmera.left.chatMenu.failed", error),
    );
  };

  const items: ActionMenuItem[] = [];
  if (addTopic && can(ChatPermission.MANAGE_TOPICS)) {
    const onSelect = () => addTopic({ forumId });
    // The separator comes with the entry, so the menu doesn't begin with a line when topics can't
    // be created.
    items.push(
      { kind: "action", label: text("createTopic"), icon: <Plus />, onSelect },
      { kind: "separator" },
    );
  }
  items.push(
    isQuiet
      ? { kind: "action", label: text("unmute"), icon: <Bell />, onSelect: () => mute(null) }
      : { kind: "group", label: text("mute"), icon: <BellOff />, items: muteEntries(mute) },
  );
  if (administer && canManageAnything) {
    const onSelect = () => administer({ chatId: forumId });
    items.push({ kind: "action", label: text("manage"), icon: <Settings />, onSelect });
  }
  // An owner stays until the forum is given to somebody else.
  if (!isOwner) {
    const [label, onSelect] = [text("leave"), () => void leave()];
    items.push(
      { kind: "separator" },
      { kind: "action", label, icon: <LogOut />, destructive: true, onSelect },
    );
  }
  return items;
}
