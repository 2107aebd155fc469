/*
 * Offers MessageFiles for the files slot of a message's content.
 */
import type { Brings } from "@/shell/brings";
import { messageContent } from "@/shell/slots/message-bubble";
import { MessageFiles } from "./MessageFiles";

export const brings: Brings = { offers: [() => messageContent.files.fill(MessageFiles)] };
