import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { CallRoomSchema } from "@proto/ulmera/v1/domain/call_pb";
import {
  type Chat,
  ChatKind,
  type ChatParticipant,
  ChatParticipantSchema,
  ChatSchema,
} from "@proto/ulmera/v1/domain/chat_pb";
import { TimelineSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { chatStream, type StreamRef, timelineStream } from "@/wire/ids";
import { leaveCallsOf } from "../calls/roster";
import { idOf, idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { withdrawAnswers } from "../events/answers";
import { forgetRequests, settleDmRequests } from "../invites/settle";
import { moveMark, tellReadState } from "../messages/read-state";

const withCall = new Set([ChatKind.DIRECT, ChatKind.GROUP, ChatKind.CHANNEL, ChatKind.TOPIC]);

/** Stores a new chat with its timeline and, for most kinds, its call room. Nobody is in it yet. */
export function makeChat(tx: Transaction, fields: MessageInitShape<typeof ChatSchema>): Chat {
  const id = tx.newId();
  const newTimeline = () => {
    const timelineId = tx.newId();
    tx.tables.timelines.put(create(TimelineSchema, { id: idOf(timelineId) }), id);
    return idOf(timelineId);
  };
  const chat = create(ChatSchema, { ...fields, id: idOf(id), timelineId: newTimeline() });
  if (withCall.has(chat.kind)) {
    chat.callId = idOf(tx.newId());
    tx.tables.calls.put(
      create(CallRoomSchema, {
        id: chat.callId,
        timelineId: newTimeline(),
        allowPersonalSounds: true,
      }),
      id,
    );
  }
  tx.tables.chats.put(chat);
  return chat;
}

/** A chat and, behind a forum, its topics. */
export const withTopics = (tx: Transaction, chat: Chat): Chat[] =>
  chat.kind === ChatKind.FORUM
    ? [chat, ...tx.tables.chats.where("parent = ? ORDER BY id", idText(chat.id))]
    : [chat];

/**
 * Makes a person a member and tells all their devices to follow the chat. Who comes into a chat that
 * others have used starts at its last message.
 */
export function getIn(tx: Transaction, chat: Chat, userId: string): ChatParticipant {
  const participant = create(ChatParticipantSchema, { chatId: chat.id, userId: idOf(userId) });
  tx.tables.participants.put(participant);
  for (const entered of withTopics(tx, chat)) startFollowing(tx, entered, userId);
  return participant;
}

/** What a member's devices hear when a chat, or a new topic of their forum, becomes theirs. */
export function startFollowing(tx: Transaction, chat: Chat, userId: string): void {
  const timelineId = idText(chat.timelineId);
  const readAll = (id: string) =>
    moveMark(tx, userId, id, Number(tx.tables.timelines.get(id)?.lastMsgId ?? 0n));
  readAll(timelineId);
  tx.toUser(userId, { case: "membershipGranted", value: { chat } });
  tellReadState(tx, userId, timelineId);
  const call = tx.tables.calls.get(idText(chat.callId));
  const ofCall = idText(call?.timelineId);
  if (readAll(ofCall)) tellReadState(tx, userId, ofCall);
}

/** What a bot has put into a chat goes with it: its commands, and its buttons beside the keyboard. */
function takeBotAlong(tx: Transaction, chat: Chat, userId: string): void {
  const { bots, replyKeyboards } = tx.tables;
  const bot = bots.get(userId);
  if (!bot) return;
  const value = { botUserId: idOf(userId) };
  if (bot.commands.length > 0) {
    tx.toChat(idText(chat.id), { case: "botCommandsUpdated", value });
  }
  for (const id of withTopics(tx, chat).map((left) => idText(left.id))) {
    if (idText(replyKeyboards.get(id)?.botUserId) !== userId) continue;
    replyKeyboards.delete(id);
    tx.toChat(id, { case: "replyKeyboardChanged", value });
  }
}

/** Ends a membership: the chat, and a forum's topics before it, leave the person's devices. */
export function getOut(tx: Transaction, chat: Chat, userId: string): void {
  takeBotAlong(tx, chat, userId);
  leaveCallsOf(tx, withTopics(tx, chat), userId);
  for (const left of withTopics(tx, chat)) withdrawAnswers(tx, left, userId);
  tx.tables.participants.delete(idText(chat.id), userId);
  forgetRequests(tx, idText(chat.id), userId);
  for (const left of withTopics(tx, chat).reverse()) stopFollowing(tx, left, userId);
}

/** Takes a chat from a person's devices, with what they had set and begun to write there. */
export function stopFollowing(tx: Transaction, chat: Chat, userId: string): void {
  tx.tables.chatSettings.delete(userId, idText(chat.id));
  tx.tables.drafts.delete(userId, idText(chat.timelineId));
  tx.toUser(userId, { case: "membershipRevoked", value: { chatId: chat.id } });
  tx.outcome.lost.push({ userId, streams: streamsOf(tx, chat) });
}

/** The streams of a chat: its own, its timeline's and that of its call's timeline. */
export function streamsOf(tx: Transaction, chat: Chat): StreamRef[] {
  const call = chat.callId && tx.tables.calls.get(idText(chat.callId));
  return [
    chatStream(idText(chat.id)),
    timelineStream(idText(chat.timelineId)),
    ...(call ? [timelineStream(idText(call.timelineId))] : []),
  ];
}

export function findDirectChat(tx: Transaction, userId: string, otherId: string): Chat | undefined {
  return tx.tables.chats.first("pair = ?", [userId, otherId].sort().join(" "));
}

/** The direct chat of two people; a new one makes both members. */
export function openDirectChat(tx: Transaction, userId: string, otherId: string): Chat {
  const known = findDirectChat(tx, userId, otherId);
  if (known) return known;
  const chat = makeChat(tx, {
    kind: ChatKind.DIRECT,
    dmUserAId: idOf(userId),
    dmUserBId: idOf(otherId),
  });
  for (const id of [userId, otherId]) getIn(tx, chat, id);
  settleDmRequests(tx, userId, otherId);
  return chat;
}
