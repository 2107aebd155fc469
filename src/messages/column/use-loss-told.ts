import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { communityIdOf } from "@/derived/chats/permissions";
import { useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { tellOfLoss } from "@/shell/notifications/tell-of-loss";
import { SyncPhase } from "@/wire/phases";

/** Tells of it when the open chat is gone, or the forum of an open topic with it. */
export function useLossTold(chatId: string, own: Chat | undefined): void {
  const { chats, syncPhase } = ulmera().stores;
  const isLive = useValue(syncPhase) === SyncPhase.Live;
  const community = useRow(chats, communityIdOf(own));
  const last = useRef<{ chatId: string; community: Chat }>(undefined);
  useEffect(() => {
    if (community) last.current = { chatId, community };
  }, [chatId, community]);
  const isGone = own === undefined;
  useEffect(() => {
    if (!isGone || !isLive || last.current?.chatId !== chatId) return;
    const { community: lost } = last.current;
    last.current = undefined;
    // Of a forum the topics go first. A single one was just deleted.
    if (!chats.has(uuidToString(lost.id) ?? "")) tellOfLoss(lost);
  }, [chats, chatId, isGone, isLive]);
}
