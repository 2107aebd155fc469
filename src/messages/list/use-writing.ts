/*
 * Holds the state behind the composer and the callbacks that change it. Answering and editing
 * exclude each other: starting one clears the other, while dropped files are kept apart from both.
 * The answered message is kept by id and looked up in the timeline's rows, whereas the edited one
 * is kept as the row that was handed in.
 */
import { useMemo, useState } from "react";
import { ulmera } from "@/client/current-client";
import { albumOf, wordsRowOf } from "@/derived/messages/album";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { isEditable } from "@/derived/messages/editable";
import type { MessageRow } from "@/derived/messages/message-row";
import { timelineRows } from "@/derived/messages/timeline-rows";
import { useDerived } from "@/lib/store/hooks";
import { dropReplyQuote } from "@/shell/reply-quote";

type Options = {
  target: ComposerTarget;
  /** Brings the message that is being edited into view. */
  jumpTo?: (msgId: bigint) => unknown;
  remove: (row: MessageRow) => unknown;
};

/** What the composer works on: one message that is answered, or one that is edited, and files. */
export function useWriting({ target, jumpTo, remove }: Options) {
  const { timelineId, threadRootMsgId } = target;
  const [replyToMessageId, setReplyToId] = useState<bigint | null>(null);
  const [editingRow, setEditingRow] = useState<MessageRow | null>(null);
  const [droppedFiles, setDroppedFiles] = useState<readonly File[]>([]);
  // Null also when the id is set but its message isn't among the rows, so `replyToMessageId` alone
  // tells whether something is being answered.
  const replyRow = useDerived(() => {
    if (replyToMessageId === null) return null;
    const rows = timelineRows(ulmera(), timelineId, threadRootMsgId).get();
    return rows.find(({ msgId }) => msgId === replyToMessageId) ?? null;
  }, [replyToMessageId, timelineId, threadRootMsgId]);

  const actions = useMemo(() => {
    const reply = ({ msgId }: MessageRow) => {
      dropReplyQuote({ timelineId, threadRootMsgId });
      setReplyToId(msgId);
      setEditingRow(null);
    };
    const edit = (row: MessageRow) => {
      setEditingRow(row);
      setReplyToId(null);
    };
    return {
      reply,
      edit,
      drop: setDroppedFiles,
      composer: {
        onClearReply: () => setReplyToId(null),
        onClearEditing: () => setEditingRow(null),
        onEditAgain: edit,
        onClearDroppedFiles: () => setDroppedFiles([]),
        onDelete: (row: MessageRow) => {
          // Editing ends before the outcome of `remove` is known, and stays ended if the message
          // is kept.
          setEditingRow(null);
          remove(row);
        },
        onEditLast: () => {
          const rows = timelineRows(ulmera(), timelineId, threadRootMsgId).get();
          // Each row is exchanged for the one `wordsRowOf` picks from its album before the search
          // from the end. Without a match, false is returned and nothing changes.
          const last = rows.map((row) => wordsRowOf(row, albumOf(rows, row))).findLast(isEditable);
          if (!last) return false;
          edit(last);
          jumpTo?.(last.msgId);
          return true;
        },
      },
    };
  }, [timelineId, threadRootMsgId, jumpTo, remove]);
  const composer = useMemo(
    () => ({ ...actions.composer, replyToMessageId, replyRow, editingRow, droppedFiles }),
    [actions, replyToMessageId, replyRow, editingRow, droppedFiles],
  );
  // `composer` has to come after the spread, since it replaces the one in `actions` that has
  // callbacks but no state.
  return { ...actions, composer };
}
