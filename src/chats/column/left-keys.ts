/*
 * Turns key presses on the document into actions of the left column. The handler first drops
 * events that belong to somebody else, then matches a hotkey with the user's overrides, and runs
 * the action from a table. The highlighted row lives in the navigation state, while the keys and
 * the way to open a row come from the list that is on screen. Each action returns whether it did
 * something, and only then is the browser's own response prevented.
 */
import { useEffect } from "react";
import { isCallInFullStore } from "@/derived/calls/call-session";
import { clamp } from "@/lib/clamp";
import {
  belongsToText,
  type HotkeyId,
  hotkeyOverrides,
  isEditableTarget,
  matchHotkey,
} from "@/shell/navigation/hotkeys";
import { listNavigation } from "@/shell/navigation/list-navigation";
import {
  closeSearch,
  navigationState,
  setNavHighlight,
  setSettingsOpen,
  showChatList,
} from "@/shell/navigation/navigation-state";
import { notificationsPanelOpen } from "@/shell/notifications/panel";
import { searchPanelSlot } from "@/shell/slots/chat-list";
import { isDialogOpen } from "@/ui/overlays/is-dialog-open";
import { openSearch } from "./search-field";

/** Each answers whether the key meant something here. */
type KeyAction = (event: KeyboardEvent) => boolean;

/**
 * Content is read before it changes, so the answer tells whether there was something to leave.
 */
function goBack(): boolean {
  const { content } = navigationState.get();
  if (content === "forumTopics") showChatList();
  else if (content === "search") closeSearch();
  return content !== "chats";
}

/** To the next row of the list that is on screen; it stops at the ends. */
function moveHighlight(step: 1 | -1, { target }: KeyboardEvent): boolean {
  const { keys, scrollToIndex } = listNavigation();
  if (keys.length === 0 || isEditableTarget(target)) return false;
  const at = keys.indexOf(navigationState.get().navHighlightKey ?? "");
  // An unknown or missing highlight starts at index 0 in both directions. In a list of three, a
  // step down from index 2 gives 3, which is held at 2.
  const index = at < 0 ? 0 : clamp(at + step, 0, keys.length - 1);
  // A button that kept the focus would claim the next Enter, and openHighlighted would refuse it.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  setNavHighlight(keys[index] ?? null);
  scrollToIndex(index);
  return true;
}

function openHighlighted({ target }: KeyboardEvent): boolean {
  const { navHighlightKey } = navigationState.get();
  const { keys, open } = listNavigation();
  // A button or link that has the focus is what the key is for.
  const isTaken = target instanceof Element && target.closest("button, a, [role='button']");
  // The highlight can outlast its row, so a key that the list no longer has must not be opened.
  if (!navHighlightKey || !keys.includes(navHighlightKey)) return false;
  if (isTaken || isEditableTarget(target)) return false;
  open(navHighlightKey);
  return true;
}

/** They rest while a chat, a call or the notification centre is open, which have keys of their own. */
const listActions: Partial<Record<HotkeyId, KeyAction>> = {
  "app.search": () => {
    // With no search panel the answer is false, and the key keeps what it means to the browser.
    if (searchPanelSlot.filling.get()) openSearch();
    return searchPanelSlot.filling.get() !== null;
  },
  "nav.back": goBack,
  "chat.next": (event) => moveHighlight(1, event),
  "chat.prev": (event) => moveHighlight(-1, event),
  "chat.open": openHighlighted,
};

export function leftColumnKeyboardEffect(event: KeyboardEvent): void {
  const { isCreatePeerOpen, isSettingsOpen, peerSettingsChatId, selectedChatId } =
    navigationState.get();
  if (event.defaultPrevented || belongsToText(event) || isDialogOpen()) return;
  if (isCreatePeerOpen || isSettingsOpen || peerSettingsChatId !== null) return;
  const id = matchHotkey(event, hotkeyOverrides.get());
  // Stands before the check for resting, so the settings open by key even beside an open chat.
  if (id === "app.settings") {
    event.preventDefault();
    setSettingsOpen(true);
    return;
  }
  const isResting =
    selectedChatId !== null || notificationsPanelOpen.get() || isCallInFullStore.get();
  // Hotkeys without an entry in the table do nothing here and stay unprevented for other
  // listeners.
  if (id && !isResting && listActions[id]?.(event)) event.preventDefault();
}

export function useLeftColumnKeys(): void {
  useEffect(() => {
    document.addEventListener("keydown", leftColumnKeyboardEffect);
    return () => document.removeEventListener("keydown", leftColumnKeyboardEffect);
  }, []);
}
