import type { ChatCapabilities } from "@/derived/messages/capabilities";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import type { MessageRow } from "@/derived/messages/message-row";
import { SlotPlace } from "./slot";

export type ComposerProps = {
  readonly target: ComposerTarget;
  /** Without them everything may be done. */
  readonly caps?: ChatCapabilities;
  /** The message that is being answered, and its row as far as it is loaded. */
  readonly replyToMessageId?: bigint | null;
  readonly replyRow?: MessageRow | null;
  /** The own message that is being edited. */
  readonly editingRow?: MessageRow | null;
  readonly onClearReply?: () => void;
  readonly onClearEditing?: () => void;
  /** A change was refused, and nothing else is being written: its view goes on editing. */
  readonly onEditAgain?: (row: MessageRow) => void;
  /** The edited message was emptied: its view asks whether it is to go. */
  readonly onDelete?: (row: MessageRow) => void;
  /** Begins to edit the newest own message that can be; false when there is none. */
  readonly onEditLast?: () => boolean;
  /** Files that were dropped on the view of messages. */
  readonly droppedFiles?: readonly File[];
  readonly onClearDroppedFiles?: () => void;
};

/**
 * Where messages are written: one island over the end of the messages of a chat or a thread. The room
 * around it belongs to whoever shows it.
 */
export const composerSlot = new SlotPlace<ComposerProps>();
