import { type Chat, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { memberIds, membersWith } from "./access";
import { removeChat } from "./removal";
import { handOver, mayOwn } from "./roles";

/**
 * Finds a new owner for the chat of somebody who is gone: nobody else could ever give it one. Whoever
 * manages it comes first, then whoever has been around for longest. Answers whether the chat still is
 * there: it goes with its last person.
 */
export function passOn(tx: Transaction, chat: Chat, goneId: string): boolean {
  if (idText(chat.ownerUserId) !== goneId) return true;
  const members = [...membersWith(tx, chat, ChatPermission.MANAGE_CHAT), ...memberIds(tx, chat)];
  const heirId = members.find((id) => mayOwn(tx, id));
  if (heirId) handOver(tx, chat, heirId);
  else removeChat(tx, chat);
  return heirId !== undefined;
}
