/*
 * Registers the message menu and the row of reactions in their slots, and mounts the host of the
 * readers dialog.
 */
import type { ChatBrings } from "@/shell/brings";
import { messageContent, messageMenuSlot } from "@/shell/slots/message-bubble";
import { MessageMenu } from "./MessageMenu";
import { ReactionsRow } from "./ReactionsRow";
import { ReadersDialogHost } from "./ReadersDialog";

export const brings: ChatBrings = {
  offers: [
    () => messageMenuSlot.fill(MessageMenu),
    () => messageContent.reactions.fill(ReactionsRow),
  ],
  mounts: [ReadersDialogHost],
};
