/*
 * Builds the entries of an open chat's header menu, in the order in which they are shown, from the
 * chat, the user's permissions and live store values. The hooks come first and run for every kind
 * of chat; only then does the list grow, with early returns for the "saved" kind and for peeking.
 * Muting, archiving and blocking go through `quietly`, while leaving and deleting ask for
 * confirmation and show a toast on failure. Planning an event and the settings depend on a handler
 * from `useTaken`, and the scheduled messages on a filled right panel slot.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import {
  Archive,
  Ban,
  Bell,
  BellOff,
  CalendarClock,
  CalendarPlus,
  CircleCheck,
  Link,
  LogOut,
  Settings,
  Trash2,
} from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { canManageEvents } from "@/derived/messages/capabilities";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { quietly } from "@/lib/quietly";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { copyHandleLink } from "@/shell/links/copy-link";
import { closeWhile } from "@/shell/links/show-chat";
import { openScheduledPanel } from "@/shell/navigation/right-panel";
import { administerChat, planEvent } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";
import { rightPanelSlot } from "@/shell/slots/right-panel";
import { dmPeerId, isMuted, peerKindOf } from "@/text/chat-names";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import { muteEntries } from "@/widgets/mute-entries";

/** What can be done with an open chat. */
export function useHeaderMenu(
  chat: Chat,
  { chatId, timelineId }: ComposerTarget,
  selectMessages: () => void,
  /** Who doesn't belong to a chat has nothing to set there, and nothing to leave. */
  isPeek = false,
): readonly ActionMenuItem[] {
  const translate = useTranslate();
  const confirm = useConfirm();
  const { stores, chats, users } = ulmera();
  const selfId = useValue(stores.selfId);
  const permissions = useChatPermissions(chatId);
  const settings = useRow(stores.chatSettings, chatId);
  // Reading the minute clock in here lets a timed mute run out on screen, though the settings
  // themselves don't change at that moment.
  const areMuted = useDerived(() => isMuted(settings, minuteClock.get()), [settings]);
  const kind = useDerived(() => peerKindOf(chat, stores.users, selfId), [chat, selfId]);
  const peerId = dmPeerId(chat, selfId);
  const isBlocked = useRow(stores.blocks, peerId) !== undefined;
  // A peer whose row isn't loaded counts as present, so blocking is still offered.
  const isPeerGone = useRow(stores.users, peerId)?.deleted === true;
  // Counted by timeline and not by chat: what is scheduled in another timeline of the same chat
  // doesn't show here.
  const scheduledCount = useDerived(() => {
    const rows = [...stores.scheduled.values()];
    return rows.filter((row) => uuidToString(row.timelineId) === timelineId).length;
  }, [stores, timelineId]);
  const hasPanel = useValue(rightPanelSlot.filling) !== null;
  const [plan, administer] = [useTaken(planEvent), useTaken(administerChat)];

  const text = (key: Parameters<typeof menuKey>[0], count?: number) =>
    translate(menuKey(key), count === undefined ? undefined : { count });
  const action = (
    [label, icon]: readonly [string, React.ReactNode],
    onSelect: () => void,
    destructive = false,
  ): ActionMenuItem => ({ kind: "action", label, icon, onSelect, destructive });
  // One shared object, because the check at the end finds a trailing separator by identity. A
  // fresh literal for each place would never match there.
  const separator: ActionMenuItem = { kind: "separator" };
  const mute = (until: bigint | number | null) =>
    quietly(chats.updateChatSettings(chatId, { mutedUntilMs: until }));

  const copyLink = async () => {
    // A failed copy comes back as a falsy result without an error, so one is made here for the
    // toast.
    if (await copyHandleLink(chat.handle)) return;
    toastError("ulmera.left.chatMenu.failed", new Error("the clipboard is closed"));
  };
  /** Of a direct chat with a person nobody is only a member: it goes for both. */
  const isLeft = !permissions.isOwner && kind !== "private";
  // Wording and request both follow `isLeft`, so they can't disagree: a group's member confirms
  // "leaveChat" and calls `chats.leave`, while its owner, or either side of a private chat,
  // confirms "deleteChat" and calls `chats.delete`.
  const leave = async () => {
    const name = isLeft ? "leaveChat" : "deleteChat";
    const isSure = await confirm({
      title: translate(`ulmera.confirm.${name}.title`),
      description: translate(`ulmera.confirm.${name}.description`),
      confirmLabel: translate(`ulmera.confirm.${name}.confirm`),
    });
    if (!isSure) return;
    try {
      // The request is already under way when `closeWhile` gets its promise. The await has to stay
      // inside the try, or a rejection would bring no toast.
      await closeWhile(chatId, isLeft ? chats.leave(chatId) : chats.delete(chatId));
    } catch (error) {
      toastError("ulmera.left.chatMenu.failed", error);
    }
  };

  // Made ahead of the early returns, since a peeked chat and a joined one both use it.
  const linkItem = action([text("copyLink"), <Link key="" />], () => void copyLink());
  const items: ActionMenuItem[] = [
    action([text("selectMessages"), <CircleCheck key="" />], selectMessages),
  ];
  if (kind === "saved") return items;
  if (isPeek) return chat.handle ? [...items, linkItem] : items;
  items.push(
    areMuted
      ? action([text("unmute"), <Bell key="" />], () => mute(null))
      : {
          kind: "group",
          label: text("mute"),
          icon: <BellOff />,
          items: muteEntries(mute, "middle.header.menu"),
        },
  );
  const isPerson = kind === "private" || kind === "bot";
  // Private chats and bots get no link entry here, even when they have a handle.
  if (!isPerson && chat.handle) {
    items.push(linkItem);
  }
  if (plan && !isPeerGone && canManageEvents(chat, permissions.can)) {
    const label = translate("ulmera.events.newEvent");
    items.push(action([label, <CalendarPlus key="" />], () => plan({ chatId })));
  }
  if (hasPanel && scheduledCount > 0) {
    const label = text("scheduled", scheduledCount);
    items.push(action([label, <CalendarClock key="" />], () => openScheduledPanel(chatId)));
  }
  // Without a settings row `isArchived` is undefined and its negation true, so the first use
  // archives the chat.
  items.push(
    action([text("archive"), <Archive key="" />], () =>
      quietly(chats.updateChatSettings(chatId, { isArchived: !settings?.isArchived })),
    ),
    separator,
  );
  // A block can be lifted even when the peer's account is deleted, but a deleted peer can't be
  // newly blocked. The null check also narrows `peerId` for the closure below.
  if (isPerson && peerId !== null && (isBlocked || !isPeerGone)) {
    const isBot = kind === "bot";
    const label = isBlocked ? (isBot ? "restartBot" : "unblock") : isBot ? "stopBot" : "block";
    const change = () => quietly(isBlocked ? users.unblock(peerId) : users.block(peerId));
    items.push(action([text(label), <Ban key="" />], change, !isBlocked), separator);
  }
  if (administer && permissions.canManageAnything) {
    items.push(action([text("settings"), <Settings key="" />], () => administer({ chatId })));
  }
  // A topic is left with its forum only.
  if (!isLeft || kind !== "topic") {
    // Here a topic's owner gets "delete"; anybody else in a topic gets neither entry.
    const Icon = isLeft ? LogOut : Trash2;
    const label = text(isLeft ? "leave" : "delete");
    items.push(action([label, <Icon key="" />], () => void leave(), true));
  }
  // Happens when neither settings nor leaving followed, as for a topic's plain member. One pop is
  // enough, because an action stands before each separator.
  if (items.at(-1) === separator) items.pop();
  return items;
}

const menuKey = <Tail extends KeyTail<"ulmera.middle.header.menu.">>(tail: Tail) =>
  `ulmera.middle.header.menu.${tail}` as const;
