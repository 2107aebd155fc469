import { ContentKind, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireReader } from "../chats/access";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import type { Transaction } from "../core/transaction";

/** "Ёлка" is written "елка" as well. */
const asSought = (text: string): string => `replace(${text}, 'ё', 'е')`;

/**
 * ?1: the words, each of which may stand anywhere in the text, in a title or in the name of a file; ?2:
 * the wanted kinds, ?3: whether links among other kinds are wanted too. Service messages, texts without
 * words, are never found.
 */
const fits = `deleted = 0 AND (kind <> ${ContentKind.TEXT} OR words <> '')
  AND (?2 = '[]' OR kind IN (SELECT value FROM json_each(?2)) OR (?3 AND link))
  AND NOT EXISTS (SELECT 1 FROM json_each(?1) AS word WHERE NOT (
    instr(${asSought("messages.words")}, word.value)
    OR EXISTS (SELECT 1 FROM polls WHERE polls.timeline = messages.timeline
      AND polls.message = messages.id AND instr(${asSought("polls.words")}, word.value))
    OR EXISTS (SELECT 1 FROM todos WHERE todos.timeline = messages.timeline
      AND todos.message = messages.id AND instr(${asSought("todos.words")}, word.value))
    OR EXISTS (SELECT 1 FROM json_each(messages.files) AS sent JOIN files ON files.id = sent.value
      WHERE instr(${asSought("files.name")}, word.value))))`;

/** The timelines of the chats and topics that a person belongs to, without those of their calls. */
const myTimelines = `SELECT chats.timeline FROM participants
  JOIN chats ON chats.id = participants.chat OR chats.parent = participants.chat
  WHERE participants.user = ?4`;

/** The polls and to-do lists of messages that may come from many timelines. */
function listsOf(tx: Transaction, messages: readonly Message[]) {
  const keys = messages.map(({ timelineId, msgId }) => [idText(timelineId), msgId] as const);
  return {
    polls: keys.flatMap((key) => tx.tables.polls.get(...key) ?? []),
    todos: keys.flatMap((key) => tx.tables.todos.get(...key) ?? []),
  };
}

export const searchMethods: Handlers<typeof TimelineService> = {
  searchMessages({ tx, me }, request) {
    const { query, filters } = request;
    const withLinks = filters.includes(ContentKind.LINK) ? 1 : 0;
    const words = query.trim().toLowerCase().replaceAll("ё", "е").split(/\s+/);
    const wanted = [JSON.stringify(words), JSON.stringify(filters), withLinks];
    const timelineId = idText(request.timelineId);
    if (timelineId) {
      requireReader(tx, timelineId, me);
      const page = pageOf(request.page, 50, [Number.MAX_SAFE_INTEGER]);
      const found = tx.tables.messages.where(
        `${fits} AND timeline = ?4 AND id < ?5 ORDER BY id DESC LIMIT ?6`,
        ...wanted,
        timelineId,
        ...page.after,
        page.limit + 1,
      );
      const cut = cutPage(found, page, ({ msgId }) => [Number(msgId)]);
      return { messages: cut.rows, ...listsOf(tx, cut.rows), page: cut.page };
    }
    const page = pageOf(request.page, 50, [Number.MAX_SAFE_INTEGER, "", 0]);
    const found = tx.tables.messages.where(
      `${fits} AND timeline IN (${myTimelines}) AND (created, timeline, id) < (?5, ?6, ?7)
        ORDER BY created DESC, timeline DESC, id DESC LIMIT ?8`,
      ...wanted,
      me,
      ...page.after,
      page.limit + 1,
    );
    const cut = cutPage(found, page, ({ createdAtMs, timelineId, msgId }) => [
      Number(createdAtMs),
      idText(timelineId),
      Number(msgId),
    ]);
    return { messages: cut.rows, ...listsOf(tx, cut.rows), page: cut.page };
  },
};
