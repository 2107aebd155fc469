/*
 * Deletes, pins, reacts to and marks as read the messages of one timeline or thread, and works out
 * which emojis are left after one is pressed. The actions stay the same object until the timeline,
 * the thread, `translate` or `confirm` changes. Both ways of deleting ask first where needed and
 * answer with a boolean; the other actions hand their promise to `quietly`.
 */
import { useMemo } from "react";
import { ulmera } from "@/client/current-client";
import { albumOf } from "@/derived/messages/album";
import type { MessageRow } from "@/derived/messages/message-row";
import { timelineRows } from "@/derived/messages/timeline-rows";
import { useTranslate } from "@/i18n/i18n";
import { quietly } from "@/lib/quietly";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";

const gone = () => true;

/** The user's own emojis on a message after one of them was pressed. */
export function emojisAfterToggle({ reactions }: MessageRow, emoji: string): string[] {
  const mine = reactions.flatMap((reaction) => (reaction.isMine ? reaction.emoji : []));
  // The whole new set is returned, not the change: with 👍 and ❤ of one's own, pressing 👍 leaves ❤,
  // and pressing 🎉 gives all three.
  return mine.includes(emoji) ? mine.filter((other) => other !== emoji) : [...mine, emoji];
}

export type MessageActions = ReturnType<typeof useMessageActions>;

/** What people do to the messages of a timeline or a thread. */
export function useMessageActions(timelineId: string, threadRootMsgId?: bigint) {
  const translate = useTranslate();
  const confirm = useConfirm();
  return useMemo(() => {
    const { stores, timeline } = ulmera();
    const isSureToDelete = (count: number) => {
      const texts = `ulmera.confirm.${count > 1 ? "deleteMessages" : "deleteMessage"}` as const;
      return confirm({
        title: translate(`${texts}.title`, { count }),
        description: translate(`${texts}.description`),
        confirmLabel: translate(`${texts}.confirm`),
      });
    };
    return {
      /** An album goes whole. Whether it is gone. */
      remove: async (row: MessageRow): Promise<boolean> => {
        const album = () => albumOf(timelineRows(ulmera(), timelineId, threadRootMsgId).get(), row);
        // Rows without a positive id exist only here, so an album of nothing else goes without a
        // question.
        const isSent = album().some(({ msgId }) => msgId > 0n);
        if (isSent && !(await isSureToDelete(album().length))) return false;
        // More of it may have been sent meanwhile.
        const rows = album();
        const unsent = rows.flatMap(({ pendingRandomId }) => pendingRandomId ?? []);
        for (const randomId of unsent) stores.discardPending(randomId);
        const msgIds = rows.map(({ msgId }) => msgId).filter((msgId) => msgId > 0n);
        // Of three rows with one still pending, that one is discarded and two ids are deleted.
        // With no ids left there is nothing to ask for, and the answer is true at once.
        return msgIds.length === 0 || timeline.delete(timelineId, msgIds).then(gone, () => false);
      },
      /** Whether they are gone. */
      removeAll: async (msgIds: readonly bigint[]): Promise<boolean> => {
        const isSure = await isSureToDelete(msgIds.length);
        // False stands for a refusal as well as for a failed delete.
        return isSure && timeline.delete(timelineId, msgIds).then(gone, () => false);
      },
      togglePin: ({ msgId, message }: MessageRow) =>
        quietly(timeline.setPin(timelineId, msgId, !message.isPinned)),
      toggleReaction: (row: MessageRow, emoji: string) =>
        quietly(timeline.setReactions(timelineId, row.msgId, emojisAfterToggle(row, emoji))),
      markRead: (msgId: bigint) => {
        if (msgId > 0n) quietly(timeline.markRead(timelineId, msgId));
      },
    };
  }, [timelineId, threadRootMsgId, translate, confirm]);
}
