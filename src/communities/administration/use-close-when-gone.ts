import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect, useEffectEvent, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { communityIdOf } from "@/derived/chats/permissions";
import { useRow, useValue } from "@/lib/store/hooks";
import { tellOfLoss } from "@/shell/notifications/tell-of-loss";
import { SyncPhase } from "@/wire/phases";

/** Whoever was removed from the chat that they administrate is told so, and can do nothing more. */
export function useCloseWhenGone(chatId: string | null, close: () => void): void {
  const { chats, syncPhase } = ulmera().stores;
  const chat = useRow(chats, chatId);
  const community = useRow(chats, communityIdOf(chat));
  // While the state is fetched anew nobody is in any chat.
  const isLive = useValue(syncPhase) === SyncPhase.Live;
  const seen = useRef<{ chatId: string; chat: Chat; community: Chat | undefined } | null>(null);
  const leave = useEffectEvent(close);
  useEffect(() => {
    if (chatId && chat) {
      seen.current = { chatId, chat, community };
      return;
    }
    if (!isLive) return;
    const last = seen.current;
    seen.current = null;
    if (chatId === null) return;
    // An address may name a chat that was gone before: there is nothing to tell.
    if (last?.chatId === chatId) {
      const { chat, community } = last;
      // With a forum all its topics go.
      const isForumGone = community && !chats.has(communityIdOf(chat) ?? "");
      tellOfLoss(isForumGone ? community : chat);
    }
    leave();
  }, [chats, chatId, chat, community, isLive]);
}
