import {
  type Chat,
  ChatKind,
  type ChatParticipant,
  JoinPolicy,
} from "@proto/ulmera/v1/domain/chat_pb";
import { JoinMethod } from "@proto/ulmera/v1/domain/timeline_pb";
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, notFound, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { requirePolicy } from "../invites/invitations";
import { settleInvitesInto } from "../invites/settle";
import { isBanned, isCommunity, isMember, requireChat, requireMember } from "./access";
import { getIn, getOut } from "./membership";
import { removeChat } from "./removal";
import { reportPassage } from "./report";

/** Lets a person into a group, channel or forum, whatever way they came. */
export function join(
  tx: Transaction,
  chat: Chat,
  userId: string,
  via: JoinMethod,
): ChatParticipant {
  const chatId = idText(chat.id);
  settleInvitesInto(tx, chatId, userId);
  reportPassage(tx, chat, userId, { case: "memberJoined", value: { via } });
  const participant = getIn(tx, chat, userId);
  tx.toChat(chatId, { case: "participantJoined", value: { participant } });
  return participant;
}

/** Lets a person out of a group, channel or forum. */
export function leave(tx: Transaction, chat: Chat, userId: string): void {
  getOut(tx, chat, userId);
  reportPassage(tx, chat, userId, { case: "memberLeft", value: {} });
  tx.toChat(idText(chat.id), { case: "participantLeft", value: { userId: idOf(userId) } });
}

/** Refuses people who are in the chat already, or must stay out. */
export function requireOutside(tx: Transaction, chat: Chat, userId: string): void {
  if (isMember(tx, chat, userId)) throw refuse("chat", "alreadyParticipant");
  if (isBanned(tx, chat, userId)) throw refuse("chat", "banned");
}

/** A chat that anybody finds by its handle, and that the person isn't in. */
export function requirePublic(tx: Transaction, chatId: string, userId: string): Chat {
  const chat = requireChat(tx, chatId);
  requireOutside(tx, chat, userId);
  // Who has found no way into a private chat doesn't learn that it exists.
  if (!chat.handle) throw notFound("chat");
  return chat;
}

export const joiningMethods: Handlers<typeof ChatService> = {
  joinChat({ tx, me }, request) {
    const chat = requirePublic(tx, idText(request.chatId), me);
    requirePolicy(chat, JoinPolicy.OPEN);
    return { chat, me: join(tx, chat, me, JoinMethod.SELF_JOIN) };
  },

  leaveChat({ tx, me }, request) {
    const chat = requireMember(tx, idText(request.chatId), me);
    if (chat.kind === ChatKind.DIRECT) {
      removeChat(tx, chat);
      return {};
    }
    if (!isCommunity(chat)) throw invalid("topics and saved messages can't be left");
    if (idText(chat.ownerUserId) === me) throw refuse("chat", "ownerImmutable");
    leave(tx, chat, me);
    return {};
  },
};
