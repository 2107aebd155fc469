import { useLayoutEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import { type MessageListItem, rowsOfItem } from "./items";
import type { ListPlace } from "./place";

/**
 * Remembers what the user sends while the list is open, until they go elsewhere in it. What was refused
 * before isn't new, and what is written in another tab moves nothing here.
 */
export function useWritten(timelineId: string, { written }: ListPlace): void {
  const client = ulmera();
  const [openedAtMs] = useState(Date.now);
  useLayoutEffect(() => {
    const { pendingIdsByTimeline, pendingMessages } = client.stores;
    const noted = new Set<string>();
    const note = () => {
      for (const id of pendingIdsByTimeline.get(timelineId) ?? []) {
        if (noted.has(id)) continue;
        noted.add(id);
        const { queuedAtMs = 0 } = pendingMessages.get(id) ?? {};
        if (queuedAtMs >= openedAtMs && client.isWrittenHere(id)) written.add(id);
      }
    };
    note();
    return pendingIdsByTimeline.listenKey(timelineId, note);
  }, [client, timelineId, openedAtMs, written]);
}

/**
 * The list ends with what the user has just sent. It may have arrived before the end of the chat was
 * loaded, and then nobody has seen it on its way.
 */
export function endsWithWritten(
  items: readonly MessageListItem[],
  { written }: ListPlace,
): boolean {
  const last = items.at(-1);
  const row = last && rowsOfItem(last).at(-1);
  const randomId = row?.pendingRandomId ?? (row?.isOwn && uuidToString(row.message.randomId));
  return !!randomId && written.has(randomId);
}
