/*
 * Listens for the find shortcut on the whole document and passes the open chat to whoever takes
 * `searchChat` requests.
 */
import { useEffect, useEffectEvent } from "react";
import { comboFromKeyEvent } from "@/shell/navigation/hotkeys";
import { searchChat } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";

/** Ctrl+F looks through the chat, of which the page itself holds only a part. */
export function useSearchKey(chatId: string | null): void {
  const search = useTaken(searchChat);
  const press = useEffectEvent((event: KeyboardEvent) => {
    const combo = comboFromKeyEvent(event);
    if (!search || chatId === null || event.defaultPrevented) return;
    if (combo !== "Ctrl+F" && combo !== "Meta+F") return;
    // Reached only when the search will really open; otherwise the browser's own find keeps the
    // key.
    event.preventDefault();
    search({ chatId });
  });
  useEffect(() => {
    document.addEventListener("keydown", press);
    return () => document.removeEventListener("keydown", press);
  }, []);
}
