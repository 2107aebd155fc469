import { useEffect, useEffectEvent, useRef } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { SyncPhase } from "@/wire/phases";

/** Whoever was removed from the chat that they administrate is told so, and can do nothing more. */
export function useCloseWhenGone(chatId: string | null, close: () => void): void {
  const { chats, syncPhase } = ulmera().stores;
  const title = useRow(chats, chatId)?.title;
  // While the state is fetched anew nobody is in any chat.
  const isLive = useValue(syncPhase) === SyncPhase.Live;
  const seen = useRef<{ chatId: string; title: string } | null>(null);
  const leave = useEffectEvent(close);
  useEffect(() => {
    if (chatId && title !== undefined) seen.current = { chatId, title };
    else if (isLive && seen.current) {
      const wasHere = seen.current.chatId === chatId;
      if (wasHere) {
        toast.error(translate("ulmera.errors.notParticipant"), { description: seen.current.title });
        leave();
      }
      seen.current = null;
    }
  }, [chatId, title, isLive]);
}
