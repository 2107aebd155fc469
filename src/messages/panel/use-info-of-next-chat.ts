import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect } from "react";
import { ulmera } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import { openInfoPanel, rightInfoOpen, rightPanel } from "@/shell/navigation/right-panel";

/** Whoever left the info panel open finds it beside the next chat too, where there is room for it. */
export function useInfoOfNextChat(isBeside: boolean): void {
  const chatId = useValue(selectedChatIdAtom);
  const chat = useRow(ulmera().stores.chats, chatId);
  const hasInfo = chat !== undefined && chat.kind !== ChatKind.FORUM;
  useEffect(() => {
    if (!isBeside || !hasInfo || chatId === null) return;
    // An address that is just being opened says first what stands there.
    const timer = setTimeout(() => {
      if (rightInfoOpen.get() && rightPanel.get() === null) openInfoPanel(chatId);
    });
    return () => clearTimeout(timer);
  }, [isBeside, hasInfo, chatId]);
}
