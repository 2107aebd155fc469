/*
 * Holds the composer's state: the message being answered, the row being edited and the dropped
 * files. Rows of the timeline call `reply` and `edit`, and the composer gets the same state with
 * callbacks to clear it. The callbacks are memoized apart from the values, so they keep their
 * identity while the state changes.
 */
import { useMemo, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { isEditable } from "@/derived/messages/editable";
import type { MessageRow } from "@/derived/messages/message-row";
import { timelineRows } from "@/derived/messages/timeline-rows";
import { useDerived } from "@/lib/store/hooks";

type Options = {
  target: ComposerTarget;
  jumpTo: (msgId: bigint) => Promise<void>;
  remove: (row: MessageRow) => Promise<void>;
};

/** What the composer works on: one message that is answered, or one that is edited, and files. */
export function useWriting({ target: { timelineId }, jumpTo, remove }: Options) {
  const [replyToMessageId, setReplyToId] = useState<bigint | null>(null);
  const [editingRow, setEditingRow] = useState<MessageRow | null>(null);
  const [droppedFiles, setDroppedFiles] = useState<readonly File[]>([]);
  // Only the id is stored, so the row follows later changes of the timeline. It is null while the
  // message isn't among the rows, though the id stays set.
  const replyRow = useDerived(() => {
    if (replyToMessageId === null) return null;
    const rows = timelineRows(ulmera(), timelineId).get();
    return rows.find(({ msgId }) => msgId === replyToMessageId) ?? null;
  }, [replyToMessageId, timelineId]);

  const actions = useMemo(() => {
    // Replying and editing exclude each other, so each of the two clears the other's state.
    const reply = ({ msgId }: MessageRow) => {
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
        onClearDroppedFiles: () => setDroppedFiles([]),
        onDelete: (row: MessageRow) => {
          setEditingRow(null);
          void remove(row);
        },
        // The result tells the caller whether anything was there to edit.
        onEditLast: () => {
          const last = timelineRows(ulmera(), timelineId).get().findLast(isEditable);
          if (!last) return false;
          edit(last);
          void jumpTo(last.msgId);
          return true;
        },
      },
    };
  }, [timelineId, jumpTo, remove]);
  const composer = useMemo(
    () => ({ ...actions.composer, replyToMessageId, replyRow, editingRow, droppedFiles }),
    [actions, replyToMessageId, replyRow, editingRow, droppedFiles],
  );
  // The memoized `composer` must come after the spread, which brings one with callbacks only.
  return { ...actions, composer };
}
