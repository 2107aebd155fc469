import { equals } from "@bufbuild/protobuf";
import { type FormattedText, FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { ulmera } from "@/client/current-client";
import type { Attachments } from "@/composer/attachments/entry";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTranslate } from "@/i18n/i18n";
import { unsavedUntilDone } from "@/lib/unsaved-work";
import type { ComposerProps } from "@/shell/slots/composer";
import { formattedText, inCanonicalOrder } from "@/text/formatted-text";
import { prepareOutgoingText } from "@/text/outgoing-text";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { editMessage, type OutgoingMessage, scheduleMessage, sendMessage } from "./outgoing";
import type { Writing } from "./use-writing";

type Options = ComposerProps & {
  /** What the reply quotes. */
  quote: string | null;
  writing: Writing;
  attachments: Attachments;
};

/** What becomes of the composer's content. The composer is ready for the next message at once. */
export function useSending({ quote, writing, attachments, ...props }: Options) {
  const {
    target,
    replyToMessageId,
    replyRow,
    editingRow,
    onClearReply,
    onClearEditing,
    onEditAgain,
    onDelete,
  } = props;
  const { timelineId, threadRootMsgId } = target;
  const client = ulmera();
  const translate = useTranslate();
  const confirm = useConfirm();

  /** What a message sent now belongs to and answers. */
  const composerReplyFields = () => {
    // The service refuses answers to what was deleted meanwhile.
    const answered = replyRow?.message.isDeleted ? undefined : (replyToMessageId ?? undefined);
    const replyQuote = answered && quote ? formattedText(quote) : undefined;
    return { threadRootMsgId, replyToMsgId: answered, replyQuote };
  };

  /** The message as it is now; undefined while there is nothing to send. */
  const outgoing = (): OutgoingMessage | undefined => {
    const { text, entities } = writing.read();
    const message = {
      ...composerReplyFields(),
      timelineId,
      text: prepareOutgoingText(text, entities),
      attachments: attachments.list,
    };
    return message.text || message.attachments.length > 0 ? message : undefined;
  };

  const resetComposer = (isStored: Promise<boolean>) => {
    writing.clear(isStored);
    attachments.clear();
    onClearReply?.();
  };

  /** Hands the content on and begins anew; what couldn't be sent comes back. */
  const release = (deliver: (message: OutgoingMessage) => Promise<boolean>) => {
    const message = outgoing();
    if (!message) return;
    const written = writing.read();
    const isStored = unsavedUntilDone(
      deliver(message).then(async (isSent) => {
        if (isSent) await client.messagesStored();
        return isSent;
      }),
    );
    resetComposer(isStored);
    void isStored.then((isSent) => {
      if (isSent) return;
      writing.giveBack(written);
      attachments.giveBack(message.attachments);
    });
  };

  const send = () =>
    release((message) => {
      const window = client.stores.windows.get(timelineId);
      // Its sender wants to see it below the newest messages. Without a line they stay where they are.
      // An answer in a thread shows there, and the chat beside it stays.
      if (window && !window.atTail && threadRootMsgId === undefined)
        client.timeline.open(timelineId, { toTail: true }).catch(() => {});
      return sendMessage(client, message);
    });

  const editedText = ({ message }: MessageRow) => {
    const { text, entities } = writing.read();
    return prepareOutgoingText(text, entities, message.text);
  };

  const saveEdit = (row: MessageRow) => {
    const { msgId, message } = row;
    const [text, kept] = [editedText(row), writing.keptEdit()];
    if (!text && message.fileIds.length === 0) {
      writing.endEdit();
      onDelete?.(row);
      return;
    }
    onClearEditing?.();
    if (isSameText(text, message.text)) {
      writing.endEdit();
      return;
    }
    void editMessage(client, timelineId, msgId, text ?? formattedText("")).then((isSaved) => {
      if (isSaved) writing.endEdit(kept);
      // Else it waits for the next edit of this message.
      else if (writing.isFree()) onEditAgain?.(row);
    });
  };

  const cancelEdit = async () => {
    if (!editingRow) return;
    const isLost = !isSameText(editedText(editingRow), editingRow.message.text);
    const question = {
      title: translate("ulmera.middle.composer.discardEdit.title"),
      description: translate("ulmera.middle.composer.discardEdit.description"),
      confirmLabel: translate("ulmera.middle.composer.discardEdit.discard"),
    };
    if (isLost && !(await confirm(question))) return;
    writing.endEdit();
    onClearEditing?.();
  };

  return {
    submit: () => (editingRow ? saveEdit(editingRow) : send()),
    schedule: (sendAtMs: number) =>
      release((message) => scheduleMessage(client, message, sendAtMs)),
    /** For messages that aren't written here: recordings, polls, lists. */
    address: () => ({ ...composerReplyFields(), target: { timelineId } }),
    cancelEdit: () => void cancelEdit(),
  };
}

function isSameText(text: FormattedText | undefined, before: FormattedText | undefined): boolean {
  const ordered = ({ text, entities }: FormattedText) =>
    formattedText(text, inCanonicalOrder(entities));
  return equals(
    FormattedTextSchema,
    ordered(text ?? formattedText("")),
    ordered(before ?? formattedText("")),
  );
}
