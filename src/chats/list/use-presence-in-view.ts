import { useEffect, useId } from "react";
import { ulmera } from "@/client/current-client";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { uuidToString } from "@/schema/ids";

/** Somebody who scrolls past a person doesn't look at them. */
const lookMs = 200;

/** The people whose chats are in view show whether they are there. */
export function usePresenceInView(rows: readonly (ChatListRow | undefined)[]): void {
  const { presence } = ulmera();
  const source = `chats ${useId()}`;
  const userIds = rows
    .flatMap((row) => uuidToString(row?.peerUser?.id) ?? [])
    .toSorted()
    .join();
  useEffect(() => {
    const look = () => presence.setInterest(source, userIds ? userIds.split(",") : []);
    const timer = setTimeout(look, lookMs);
    return () => clearTimeout(timer);
  }, [presence, source, userIds]);
  useEffect(() => () => presence.setInterest(source, []), [presence, source]);
}
