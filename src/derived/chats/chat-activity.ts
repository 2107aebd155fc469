import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Maybe } from "@/text/records";

/** When an id was made: its first 48 bits say so. 0 for a text that is no id. */
export const uuidV7Millis = (id: string): number =>
  Number.parseInt(id.replaceAll("-", "").slice(0, 12), 16) || 0;

/** When something last happened in a chat: a message, else its beginning. */
export const chatActivityMs = (chatId: string, message: Maybe<Message>): number =>
  message ? Number(message.createdAtMs) : uuidV7Millis(chatId);
