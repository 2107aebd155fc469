import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { communityIdOf } from "@/derived/chats/permissions";
import { useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { tellOfLoss } from "@/shell/notifications/tell-of-loss";
import { SyncPhase } from "@/wire/phases";

/** Tells of it when the open chat is gone, or the forum of an open topic with it. */
export function useLossTold(chatId: string | null, own: Chat | undefined): void {
  const { chats, syncPhase } = ulmera().stores;
  const isLive = useValue(syncPhase) === SyncPhase.Live;
  const community = useRow(chats, communityIdOf(own));
  const last = useRef<{ chatId: string; chat: Chat; community: Chat }>(undefined);
  useEffect(() => {
    if (chatId !== null && own && community) last.current = { chatId, chat: own, community };
  }, [chatId, own, community]);
  const isGone = own === undefined;
  useEffect(() => {
    if (!isGone || !isLive || last.current?.chatId !== chatId) return;
    const { chat, community } = last.current;
    last.current = undefined;
    // With a forum all its topics go.
    tellOfLoss(chats.has(uuidToString(community.id) ?? "") ? chat : community);
  }, [chats, chatId, isGone, isLive]);
}
