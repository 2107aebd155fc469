/*
 * Puts a new message into a timeline together with what hangs on it: a poll or to-do list, the
 * thread's summary and the notifications. The checks come first; once they pass, the post gives
 * the message its id, and the later steps work with that id. All of it runs on the caller's
 * transaction. A bot's reply keyboard is a separate step that belongs to the chat and not to a
 * message.
 */
import { create } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { ChatStreamEvent_ReplyKeyboardChangedSchema } from "@proto/ulmera/v1/events/events_pb";
import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import { idOf, idText } from "../core/ids";
import { invalid } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { type Content, kindsOf, longest, requireFewFiles, requireShort } from "./content";
import { requireFewButtons, requireFewControls } from "./controls";
import { requireMessage } from "./find";
import { previewOf } from "./link-previews";
import { requireMaySend } from "./may-send";
import { notifyOfMessage } from "./message-notifications";
import { requireValidPoll, startPoll } from "./polls";
import { postMessage } from "./post";
import { trueQuote } from "./quotes";
import { recountThread } from "./threads";
import { requireValidTodo, startTodo } from "./todos";

/** Who sends, and the address by which they reach the service; empty for what is sent later. */
export type Sender = { userId: string; origin: string };

/** Refuses a message that can't go out, and finds what it belongs to. */
export function requireSendable(
  tx: Transaction,
  timelineId: string,
  userId: string,
  content: Content,
) {
  for (const text of [content.text, content.replyQuote]) requireShort(text, longest.message);
  requireFewFiles(content);
  // A message can have several kinds at once. The permission check gets the whole list, while the
  // first kind alone becomes the contentKind of the stored message.
  const kinds = kindsOf(tx, content);
  if (content.poll) requireValidPoll(content.poll);
  if (content.todo) requireValidTodo(content.todo);
  const chat = requireMaySend(tx, timelineId, userId, kinds);
  const { replyToMsgId, threadRootMsgId } = content;
  // Both are looked up in the timeline that is written to, so neither a reply nor a thread can
  // point into another one.
  const replied = replyToMsgId ? requireMessage(tx, timelineId, replyToMsgId) : undefined;
  const root = threadRootMsgId ? requireMessage(tx, timelineId, threadRootMsgId) : undefined;
  requireOwnAlbum(tx, timelineId, userId, content);
  // Threads are one level deep. If message 9 stands in the thread of 4, naming 9 as a root is
  // refused, while a reply to 9 with 4 as its root passes.
  if (root?.threadRootMsgId) throw invalid("a reply in a thread begins no thread of its own");
  return { chat, contentKind: kinds[0], replied, root };
}

/** An album stands under one name: nobody puts pictures and words into somebody else's. */
function requireOwnAlbum(
  { tables }: Transaction,
  timelineId: string,
  userId: string,
  { groupedId }: Content,
): void {
  const album = idText(groupedId);
  // One stored message is enough to tell whose album it is. An album id that is new in this
  // timeline finds none and passes.
  const begun = album && tables.messages.first("timeline = ? AND album = ?", timelineId, album);
  if (begun && idText(begun.senderUserId) !== userId) {
    throw invalid("groupedId: that is somebody else's album");
  }
}

/** Fields that only some messages have. */
type Further = Partial<
  Pick<Message, "randomId" | "forward" | "webPageId" | "components" | "isCallPanel">
>;

/** Sends a message, with everything that follows from it. */
export function sendMessage(
  tx: Transaction,
  timelineId: string,
  { userId, origin }: Sender,
  content: Content,
  further: Further = {},
): Message {
  const sendable = requireSendable(tx, timelineId, userId, content);
  const { chat, contentKind, replied, root } = sendable;
  requireFewControls(further.components ?? []);
  const { text, fileIds, groupedId, replyQuote: quote, poll, todo } = content;
  const linked = { text, fileIds, webPageId: further.webPageId };
  // The spread stands first so that the fields below win: further.webPageId is just an input to
  // previewOf, whose answer is what gets posted.
  const message = postMessage(tx, timelineId, userId, {
    ...further,
    text,
    fileIds,
    groupedId,
    contentKind,
    reply: replied && { toMsgId: replied.msgId, quote: trueQuote(tx, replied, quote) },
    threadRootMsgId: root?.msgId,
    webPageId: previewOf(tx, timelineId, linked, origin),
  });
  // The poll and the list are tied to the message by its id, which exists only after the post.
  if (poll) startPoll(tx, timelineId, message.msgId, poll);
  if (todo) startTodo(tx, timelineId, message.msgId, todo);
  if (root) recountThread(tx, timelineId, root.msgId);
  // When a message is both a reply and part of a thread, the message it replies to goes before the
  // root.
  notifyOfMessage(tx, chat, message, replied ?? root);
  return message;
}

/** A bot's buttons stay in the chat until it sends others. A keyboard without any takes them away. */
export function setReplyKeyboard(
  tx: Transaction,
  chat: Chat,
  botId: string,
  keyboard: NonNullable<SendMessageRequest["replyKeyboard"]>,
): void {
  requireFewButtons(keyboard);
  const chatId = idText(chat.id);
  const isEmpty = keyboard.rows.length === 0;
  const change = create(ChatStreamEvent_ReplyKeyboardChangedSchema, {
    botUserId: idOf(botId),
    keyboard: isEmpty ? undefined : keyboard,
  });
  // A chat has one entry here: a new keyboard replaces it, and one without rows deletes it. The
  // stored record is the same object that goes out as the event.
  if (isEmpty) tx.tables.replyKeyboards.delete(chatId);
  else tx.tables.replyKeyboards.put(change, chatId);
  tx.toChat(chatId, { case: "replyKeyboardChanged", value: change });
}
