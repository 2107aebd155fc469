/*
 * Changes messages that already stand in a timeline, by new words or by deletion. The two handlers
 * check the caller and the messages, then hand over to writeOver and deleteMessages, which are
 * exported and check no rights themselves, so whoever calls them must have done so. An edit and a
 * deletion take the same path: the row is stored, older events in the timeline's log are retold,
 * and a new event tells of the change. Previews, notifications, quotes, thread counts and read
 * counts then follow in the same transaction.
 */
import { create } from "@bufbuild/protobuf";
import { type Chat, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { type Message, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { memberIds, requireRight, requireWriter } from "../chats/access";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, refuse } from "../core/refusals";
import { type Transaction, timelineLog } from "../core/transaction";
import { withdrawFiles } from "../records/withdrawn-files";
import { isBot, isPollOrTodo, kindsOf, longest, requireShort } from "./content";
import { requireFewControls } from "./controls";
import { lastMessageOf, requireMessage } from "./find";
import { forgetPage, previewOf } from "./link-previews";
import { requireMaySay, requireUnblocked } from "./may-send";
import { correctNotifications, forgetNotifications } from "./message-notifications";
import { markOf, tellReadState } from "./read-state";
import { recountThread } from "./threads";

/**
 * Who reads the timeline's events later gets the message as it is now, and nothing of what it was
 * before: people change and delete what nobody should read any more.
 */
function retellMessage(tx: Transaction, message: Message): void {
  const { timelineId, msgId, isDeleted } = message;
  // The callback says what stands in the log for each event kept under this message: the sent
  // event gets the present message in place of the old one, so a later reader meets an edited text
  // or a tombstone at once.
  tx.retell(timelineLog(idText(timelineId)), String(msgId), ({ kind }) => {
    const told = kind.case === "timeline" ? kind.value.kind.case : undefined;
    if (told === "messageSent") {
      const sent = { case: told, value: { message } };
      return { case: "timeline", value: { timelineId, kind: sent } };
    }
    // After an edit, earlier edits yield null and other kinds stay as they are; after a deletion
    // everything but the sent event yields null.
    return isDeleted || told === "messageEdited" ? null : kind;
  });
}

/** Shows a message that was changed as it is now. */
export function showChanged(tx: Transaction, message: Message): void {
  // The new event comes last on purpose: retellMessage gives null for each messageEdited event it
  // meets, and would do so for this one too if it were already in the log.
  tx.tables.messages.put(message);
  retellMessage(tx, message);
  tx.toTimeline(idText(message.timelineId), { case: "messageEdited", value: { message } });
}

/** Leaves a tombstone: the message keeps its place, for ids have no holes. */
function deleteMessage(tx: Transaction, chat: Chat, message: Message): void {
  const { timelineId, msgId, senderUserId, randomId, groupedId, threadRootMsgId } = message;
  const { createdAtMs } = message;
  // Built from an empty message and not by spreading the old one, so text, files, reply and
  // forward are gone, and a field added to the schema later stays out unless it is named here.
  const tombstone = create(MessageSchema, {
    timelineId,
    msgId,
    senderUserId,
    randomId,
    groupedId,
    threadRootMsgId,
    createdAtMs,
    isDeleted: true,
  });
  tx.tables.messages.put(tombstone);
  retellMessage(tx, tombstone);
  // These two get the old message, for the tombstone no longer knows its preview or its files.
  forgetPage(tx, message);
  withdrawFiles(tx, message);
  const timeline = idText(timelineId);
  const { polls, todos, pollVotes, reactions } = tx.tables;
  for (const table of [polls, todos, pollVotes, reactions]) {
    table.deleteWhere("timeline = ? AND message = ?", timeline, msgId);
  }
  tx.database.run("DELETE FROM mentions WHERE timeline = ? AND message = ?", timeline, msgId);
  tx.toTimeline(timeline, { case: "messageDeleted", value: { msgId } });
  // Each answer goes through showChanged, so the quoted words vanish from its row and its past
  // events, and open clients are told as of an edit.
  for (const answer of tx.tables.messages.where("timeline = ? AND quotes = ?", timeline, msgId)) {
    takeOutQuote(tx, answer);
  }
  // Must follow the storing of the tombstone, so that the recount meets the message as deleted.
  if (threadRootMsgId) recountThread(tx, timeline, threadRootMsgId);
  forgetNotifications(tx, chat, message);
}

/** The words of a deleted message go from the answers, too. */
function takeOutQuote(tx: Transaction, answer: Message): void {
  // The answer still points to the message it replied to; just the quoted words go.
  showChanged(tx, { ...answer, reply: answer.reply && { ...answer.reply, quote: undefined } });
}

/** Those who had not read a deleted message have one less to read. */
function tellWhomTheyCounted(tx: Transaction, chat: Chat, messages: readonly Message[]): void {
  const timelineId = idText(messages[0]?.timelineId);
  for (const userId of memberIds(tx, chat)) {
    const mark = markOf(tx, userId, timelineId);
    // With a mark at 5 and messages 4 and 7 deleted, 7 counts if somebody else wrote it. Message 4
    // was read already, and one's own messages never count as unread.
    const counted = messages.some(
      ({ msgId, senderUserId }) => msgId > mark && idText(senderUserId) !== userId,
    );
    if (counted) tellReadState(tx, userId, timelineId);
  }
}

/**
 * Deletes messages of one timeline for everybody. Lists of chats then show the one before, which not
 * every client has loaded: it is told again.
 */
export function deleteMessages(tx: Transaction, chat: Chat, messages: readonly Message[]): void {
  const timelineId = idText(messages[0]?.timelineId);
  // Taken before anything is deleted, to compare with afterwards. If 5 is the newest and goes, 4
  // becomes the last and is told again; if 3 goes, 5 is still the last and nothing more is told.
  const lastId = lastMessageOf(tx, timelineId)?.msgId;
  for (const message of messages) deleteMessage(tx, chat, message);
  const last = lastMessageOf(tx, timelineId);
  if (last && last.msgId !== lastId) showChanged(tx, last);
  // Waits until all messages are gone, so that each member is told once and with the final count.
  tellWhomTheyCounted(tx, chat, messages);
}

/** Lets a message say something else. `origin`: the address by which its author came. */
export function writeOver(
  tx: Transaction,
  chat: Chat,
  message: Message,
  shown: Pick<Message, "text" | "components">,
  origin: string,
): Message {
  const timelineId = idText(message.timelineId);
  // Files and all else that the edit doesn't name stay from the old message. If neither files, a
  // link nor words remain, kindsOf throws below, before anything is stored.
  const changed = { ...message, ...shown };
  const edited: Message = {
    ...changed,
    contentKind: kindsOf(tx, changed)[0] ?? message.contentKind,
    webPageId: previewOf(tx, timelineId, changed, origin),
    editedAtMs: BigInt(tx.now),
  };
  showChanged(tx, edited);
  // An edit that keeps the same preview must not forget it, since the edited message still points
  // there.
  if (idText(edited.webPageId) !== idText(message.webPageId)) forgetPage(tx, message);
  correctNotifications(tx, chat, edited);
  return edited;
}

export const changeMethods: Handlers<typeof TimelineService> = {
  editMessage({ tx, me, origin }, { timelineId: timeline, msgId, text, components }) {
    const timelineId = idText(timeline);
    const chat = requireWriter(tx, timelineId, me);
    requireUnblocked(tx, chat, me);
    const message = requireMessage(tx, timelineId, msgId);
    if (idText(message.senderUserId) !== me) throw refuse("timeline", "notAuthor");
    if (message.action || message.forward || isPollOrTodo(message)) {
      throw invalid("this kind of message stays as it is");
    }
    requireShort(text, longest.message);
    requireFewControls(components);
    // The chat's rules are asked just about kinds that the edit brings in. A photo whose caption
    // gains a link goes from PHOTO to PHOTO and LINK, so LINK alone is checked, and a later ban on
    // photos doesn't block the edit.
    const kinds = kindsOf(tx, { ...message, text });
    const before = kindsOf(tx, message);
    const added = kinds.filter((kind) => !before.includes(kind));
    requireMaySay(tx, chat, timelineId, me, added);
    // Controls sent by a person are dropped without a refusal, though requireFewControls has
    // already measured them.
    const shown = { text, components: isBot(tx, me) ? components : [] };
    return { message: writeOver(tx, chat, message, shown, origin) };
  },

  deleteMessage({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    const chat = requireWriter(tx, timelineId, me);
    // An id given twice counts once. An unknown id refuses the whole request before anything is
    // deleted, while one already deleted is passed over below, so asking again does no harm.
    const found = [...new Set(request.msgIds)].map((msgId) => {
      const message = tx.tables.messages.get(timelineId, Number(msgId));
      if (!message) throw refuse("timeline", "messageNotFound");
      return message;
    });
    const messages = found.filter(({ isDeleted }) => !isDeleted);
    // One message by somebody else is enough to need the right; people delete their own without
    // it.
    if (messages.some(({ senderUserId }) => idText(senderUserId) !== me)) {
      requireRight(tx, chat, me, ChatPermission.MANAGE_MESSAGES);
    }
    deleteMessages(tx, chat, messages);
    return {};
  },
};
