/*
 * Fills the files slot of a message's content with MessageFiles when called.
 */
import type { ChatBrings } from "@/shell/brings";
import { messageContent } from "@/shell/slots/message-bubble";
import { MessageFiles } from "./MessageFiles";

export const brings: ChatBrings = { offers: [() => messageContent.files.fill(MessageFiles)] };
