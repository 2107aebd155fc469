/*
 * Deletes a chat and what is stored under it. removeChat tells the followers and takes the chat
 * from each member's devices, then forgetChat clears the records, and forgetMessages those of each
 * timeline. The order matters throughout, since later steps delete rows that earlier ones read.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { forgetCall } from "../calls/roster";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { removeEventsOf } from "../events/events";
import { settleInvite } from "../invites/settle";
import { forgetNotificationsOf } from "../messages/message-notifications";
import { releaseHandle } from "../people/handles";
import { withdrawFiles } from "../records/withdrawn-files";
import { memberIds } from "./access";
import { stopFollowing, streamsOf, withTopics } from "./membership";

/** Deletes a chat with everything in it, for all its members. A forum takes its topics along. */
export function removeChat(tx: Transaction, chat: Chat): void {
  // Topics go before their forum: forum F with topics A and B gives B, A, F.
  const chats = withTopics(tx, chat).reverse();
  for (const { id } of chats) tx.toChat(idText(id), { case: "deleted", value: {} });
  // The members have to be read before forgetChat deletes the participants.
  for (const userId of memberIds(tx, chat)) {
    for (const gone of chats) stopFollowing(tx, gone, userId);
  }
  for (const gone of chats) forgetChat(tx, gone);
}

function forgetChat(tx: Transaction, chat: Chat): void {
  const { tables } = tx;
  const chatId = idText(chat.id);
  // First of all: nobody can leave a call any more, or say so in the chat.
  forgetCall(tx, idText(chat.callId));
  for (const invite of tables.invites.where("chat = ?", chatId)) settleInvite(tx, invite);
  removeEventsOf(tx, chatId);
  releaseHandle(tx, chat);
  forgetNotificationsOf(tx, chatId);
  // streamsOf finds the call's timeline through the calls row, so this runs before the loop that
  // deletes it.
  tx.forgetStreams(streamsOf(tx, chat));
  // Covers the call's timeline as well as the chat's own, as makeChat stores both under the chat's
  // id.
  for (const { id } of tables.timelines.where("chat = ?", chatId)) forgetMessages(tx, idText(id));
  for (const table of [
    tables.participants,
    tables.roles,
    tables.bans,
    tables.replyKeyboards,
    tables.calls,
    tables.timelines,
  ]) {
    table.deleteWhere("chat = ?", chatId);
  }
  tables.chats.delete(chatId);
}

function forgetMessages(tx: Transaction, timelineId: string): void {
  const { tables, database } = tx;
  const withFiles = tables.messages.where("timeline = ? AND files IS NOT NULL", timelineId);
  // Needs the message rows, so files are withdrawn before the messages are deleted.
  for (const message of withFiles) withdrawFiles(tx, message);
  for (const table of [
    tables.messages,
    tables.polls,
    tables.pollVotes,
    tables.todos,
    tables.threads,
    tables.reactions,
  ]) {
    table.deleteWhere("timeline = ?", timelineId);
  }
  // These four are cleared with plain SQL; a new table kept by timeline needs a line here or a
  // place in the list above.
  database.run("DELETE FROM marks WHERE timeline = ?", timelineId);
  database.run("DELETE FROM mentions WHERE timeline = ?", timelineId);
  database.run("DELETE FROM views WHERE timeline = ?", timelineId);
  database.run("DELETE FROM awaited_pages WHERE timeline = ?", timelineId);
}
