import { ContentKind, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { SearchMessagesRequest, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireReader } from "../chats/access";
import type { SqlValue } from "../core/database";
import { idText } from "../core/ids";
import type { Handlers, LongCall } from "../core/methods";
import { cutPage, type Page, pageOf } from "../core/paging";
import type { Transaction } from "../core/transaction";
import type { Steps } from "../core/turns";
import { fewRowsWith, soughtText } from "./search-index";

/**
 * ?1: the words, each of which may stand anywhere; ?2: the wanted kinds, ?4: whether links among other
 * kinds are wanted too; ?3: the timelines. Service messages, texts without words, are never found.
 */
const fits = `deleted = 0 AND (kind <> ${ContentKind.TEXT} OR words <> '')
  AND (?2 = '[]' OR kind IN (SELECT value FROM json_each(?2)) OR (?4 AND link))
  AND +timeline IN (SELECT value FROM json_each(?3))
  AND (?1 = '[]' OR (SELECT min(instr(sought.words, word.value))
    FROM json_each(?1) AS word, (SELECT ${soughtText} AS words) AS sought))`;

/** Twenty words find a message as well as all of a page that somebody pasted. */
const MOST_WORDS = 20;
/** Messages that one step passes. */
const STEP = 1000;
const STEPS_BEFORE_INDEX = 2;

function wordsIn(query: string): string[] {
  const words = query
    .toLowerCase()
    .replaceAll("ё", "е")
    .split(/[\s\p{Cc}]+/u);
  const longestFirst = [...new Set(words)].sort((a, b) => b.length - a.length);
  return longestFirst.filter(Boolean).slice(0, MOST_WORDS);
}

type Place = readonly (string | number)[];

/** Messages in an order, the newest first, by their places in it. */
type Order = {
  columns: readonly string[];
  /** Behind all messages. */
  start: Place;
  placeOf(message: Message): Place;
  /** What the order holds; more than is searched, when that is a part of all timelines. */
  holds: string;
  values: readonly SqlValue[];
};

const orderIn = (timelineId: string): Order => ({
  columns: ["id"],
  start: [Number.MAX_SAFE_INTEGER],
  placeOf: ({ msgId }) => [Number(msgId)],
  holds: "timeline = ?",
  values: [timelineId],
});

const orderOfAll: Order = {
  columns: ["created", "timeline", "id"],
  start: [Number.MAX_SAFE_INTEGER, "", 0],
  placeOf: ({ createdAtMs, timelineId, msgId }) => [
    Number(createdAtMs),
    idText(timelineId),
    Number(msgId),
  ],
  holds: "true",
  values: [],
};

/** The timelines of the chats and topics that a person belongs to, without those of their calls. */
const timelinesOf = (tx: Transaction, me: string): string[] =>
  tx.database
    .all<{ timeline: string }>(
      `SELECT chats.timeline FROM participants
        JOIN chats ON chats.id = participants.chat OR chats.parent = participants.chat
        WHERE participants.user = ?`,
      me,
    )
    .map(({ timeline }) => timeline);

const places = (place: Place) => `(${place.map(() => "?").join(", ")})`;

/**
 * Finds a page of messages, and one more. Common words are met soon on the way back from the newest
 * message; if not, the index may know where all the others are.
 */
function* found(
  { look }: LongCall,
  { query, filters }: SearchMessagesRequest,
  { columns, holds, values }: Order,
  timelines: readonly string[],
  page: Page,
): Steps<Message[]> {
  const words = wordsIn(query);
  const withLinks = filters.includes(ContentKind.LINK) ? 1 : 0;
  const wanted = [words, filters, timelines].map((list) => JSON.stringify(list));
  const newestFirst = `ORDER BY ${columns.map((column) => `${column} DESC`).join(", ")}`;
  const messages: Message[] = [];
  const take = (tx: Transaction, where: string, ...given: SqlValue[]) => {
    const condition = `${fits} AND ${where} ${newestFirst} LIMIT ?`;
    const rest = page.limit + 1 - messages.length;
    messages.push(...tx.tables.messages.where(condition, ...wanted, withLinks, ...given, rest));
  };
  let before: Place | undefined = page.after;
  for (let step = 0; before && messages.length <= page.limit; step++) {
    const last: Place = before;
    const isBefore = `(${columns.join(", ")}) < ${places(last)}`;
    before = look((tx) => {
      const rows = step === STEPS_BEFORE_INDEX ? fewRowsWith(tx, words) : null;
      if (rows) {
        // With the sign before it, a column leads to no other index.
        const isOne = `(+${columns.join(", +")}) < ${places(last)}
          AND rowid IN (SELECT value FROM json_each(?))`;
        take(tx, isOne, ...last, JSON.stringify(rows));
        return undefined;
      }
      const next = tx.database.one<Record<string, string | number>>(
        `SELECT ${columns.join(", ")} FROM messages WHERE ${holds} AND ${isBefore}
          ${newestFirst} LIMIT 1 OFFSET ${STEP}`,
        ...values,
        ...last,
      );
      const end = next && columns.map((column) => next[column] as string | number);
      const isPassed = end ? `AND (${columns.join(", ")}) >= ${places(end)}` : "";
      take(tx, `${holds} AND ${isBefore} ${isPassed}`, ...values, ...last, ...(end ?? []));
      return end;
    });
    yield;
  }
  return messages;
}

/** The polls and to-do lists of messages that may come from many timelines. */
function listsOf({ tables }: Transaction, messages: readonly Message[]) {
  const keys = messages.map(({ timelineId, msgId }) => [idText(timelineId), msgId] as const);
  return {
    polls: keys.flatMap((key) => tables.polls.get(...key) ?? []),
    todos: keys.flatMap((key) => tables.todos.get(...key) ?? []),
  };
}

export const searchMethods: Handlers<typeof TimelineService> = {
  searchMessages: {
    *steps(call, request) {
      const { look, me } = call;
      const timelineId = idText(request.timelineId);
      if (timelineId) look((tx) => requireReader(tx, timelineId, me));
      const order = timelineId ? orderIn(timelineId) : orderOfAll;
      const timelines = timelineId ? [timelineId] : look((tx) => timelinesOf(tx, me));
      const page = pageOf<Place>(request.page, 50, order.start);
      const messages = yield* found(call, request, order, timelines, page);
      const cut = cutPage(messages, page, order.placeOf);
      return { messages: cut.rows, ...look((tx) => listsOf(tx, cut.rows)), page: cut.page };
    },
  },
};
