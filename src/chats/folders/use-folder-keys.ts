/*
 * Adds document-wide shortcuts that turn to a folder or to the saved messages. The hook registers
 * handleKey, which reads the digit and lets turnTo act; a key press is swallowed only if turnTo
 * found a target.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect } from "react";
import { ulmera } from "@/client/current-client";
import { folderTabs } from "@/derived/chats/folder-tabs";
import { selectFolder, showChatList } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";

function openSavedMessages(): boolean {
  for (const [chatId, { kind }] of ulmera().stores.chats.entries()) {
    if (kind !== ChatKind.SAVED) continue;
    selectChat(chatId);
    showChatList();
    return true;
  }
  return false;
}

/** Whether there was something to turn to. */
function turnTo(digit: number): boolean {
  if (digit === 0) return openSavedMessages();
  // Digits count from one and the tabs from zero: 1 is the first tab, 9 the ninth.
  const tab = folderTabs(ulmera()).get()[digit - 1];
  if (tab) selectFolder(tab.id);
  return tab !== undefined;
}

/** Ctrl or Cmd with Shift and a digit: the saved messages by 0, the folders by their places. */
function handleKey(event: KeyboardEvent): void {
  // Goes by the physical key, since with Shift held event.key may be "!" instead of "1".
  const [, digit] = /^Digit([0-9])$/.exec(event.code) ?? [];
  if (digit === undefined || !event.shiftKey || !(event.ctrlKey || event.metaKey)) return;
  if (!turnTo(Number(digit))) return;
  event.preventDefault();
  event.stopPropagation();
}

export function useFolderKeys(): void {
  useEffect(() => {
    document.addEventListener("keydown", handleKey, true);
    return () => document.removeEventListener("keydown", handleKey, true);
  }, []);
}
