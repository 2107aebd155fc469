/*
 * Stores two big groups directly through the tables, without client calls. In a single transaction
 * storeLarge makes the people, opens a group for all of them and a smaller one with a long
 * history, and lets writeMessages fill both. That function also does by hand what sending would
 * otherwise have to keep up: the last message id of the timeline and the read mark of every
 * member. All names, senders and texts are drawn from the same random source.
 */
import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { minuteMs } from "@/lib/durations";
import { getIn, makeChat } from "../chats/membership";
import type { Engine } from "../core/engine";
import { idOf, idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { moveMark } from "../messages/read-state";
import { makeUser } from "../people/new-user";
import { randomFrom } from "./random";

/**
 * Counts Anna too: 249 people are created and she is the 250th.
 */
const PEOPLE = 250;
const MESSAGES = 5000;
/** How far back the replies of a long chat reach. */
const REACH = 1000;
/**
 * With 5,000 messages the read mark stands at 4,880. A chat with fewer messages than this is left
 * unread from its start.
 */
const UNREAD = 120;

const names = [
  "Аглая",
  "Bruno",
  "Вадим",
  "Clara",
  "Дарья",
  "Elias",
  "Глеб",
  "Freya",
  "Зоя",
  "Hugo",
];
const families = [
  "Lind",
  "Moreau",
  "Novak",
  "Ortega",
  "Quist",
  "Rossi",
  "Silva",
  "Tanaka",
  "Weiss",
];
/**
 * Each entry holds one language. A phrase takes both halves from the same entry, so languages
 * don't mix within a message.
 */
const phrases = [
  {
    openings: ["Кстати,", "Слушайте,", "Честно говоря,", "И ещё:"],
    thoughts: [
      "фонарь у моста снова мигает",
      "в булочной остался последний рогалик",
      "карта показывает двор, которого нет. А он есть",
      "завтра обещают дождь, берём зонты и хорошее настроение",
      "на углу опять репетирует хор",
    ],
  },
  {
    openings: ["So,", "By the way,", "Well,", "Good news:"],
    thoughts: [
      "the late tram was on time for once",
      "I found a shorter way through the park",
      "somebody left a chair by the river, and now it’s a viewpoint",
      "the choir on the corner takes requests",
      "the cat from number nine has a new bench",
    ],
  },
];

/** A group of 250 people and a chat of 5,000 messages, written straight to storage. */
export function storeLarge(engine: Engine): void {
  engine.transact((tx) => {
    // Everything below draws from this one source in turn, so an extra draw shifts all the choices
    // after it.
    const random = randomFrom(250);
    // Needs a list with at least one item: an empty one would give undefined, which the cast
    // hides.
    const pick = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)] as Item;
    const say = () => {
      const { openings, thoughts } = pick(phrases);
      return `${pick(openings)} ${pick(thoughts)}`;
    };
    // Anna must already be stored under this handle, because she owns both groups and is a member
    // of them.
    const anna = idText(tx.tables.users.first("handle = ?", "anna")?.id);
    const crowd = Array.from({ length: PEOPLE - 1 }, () => {
      const displayName = `${pick(names)} ${pick(families)}`;
      return idText(makeUser(tx, tx.newId(), { displayName }).id);
    });
    const newGroup = (title: string, members: readonly string[]) => {
      const chat = makeChat(tx, { kind: ChatKind.GROUP, title, ownerUserId: idOf(anna) });
      for (const userId of members) getIn(tx, chat, userId);
      return chat;
    };
    const everybody = [anna, ...crowd];
    const city = newGroup("Весь город гуляет", everybody);
    writeMessages(tx, city, 40, () => ({ sender: pick(everybody), text: say() }));
    // Anna and the first eleven of the crowd, since she stands at the front of the list.
    const neighbours = everybody.slice(0, 12);
    const long = newGroup("Neighbours", neighbours);
    // About 15 in 100 messages are replies, and 0 stands for none. For message 201, a draw of 0.5
    // goes back 100 of the 200 earlier ones, to message 101. For message 3,000 the limit is 1,000,
    // so the same draw leads to 2,500.
    writeMessages(tx, long, MESSAGES, (msgId) => ({
      sender: pick(neighbours),
      text: say(),
      replyTo: random() < 0.15 ? msgId - Math.ceil(random() * Math.min(REACH, msgId - 1)) : 0,
    }));
  });
}

type Line = { sender: string; text: string; replyTo?: number };

/** Fills an empty chat. Its members have read all but the last ones. */
export function writeMessages(
  tx: Transaction,
  { id, timelineId }: Chat,
  count: number,
  lineOf: (msgId: number) => Line,
): void {
  // Ids run from 1 without gaps, which is why the chat has to be empty. Messages lie seven minutes
  // apart and the newest is 35 minutes old; in a chat of 40, the first is 44 times seven minutes
  // old, a little over five hours.
  for (let msgId = 1; msgId <= count; msgId++) {
    const { sender, text, replyTo } = lineOf(msgId);
    tx.tables.messages.put(
      create(MessageSchema, {
        msgId: BigInt(msgId),
        timelineId,
        senderUserId: idOf(sender),
        contentKind: ContentKind.TEXT,
        text: { text },
        reply: replyTo ? { toMsgId: BigInt(replyTo) } : undefined,
        createdAtMs: BigInt(tx.now - (count - msgId + 5) * 7 * minuteMs),
      }),
    );
  }
  // Putting messages into the table doesn't touch the timeline row here, so its last id is set to
  // the count separately.
  const timeline = tx.tables.timelines.get(idText(timelineId));
  if (timeline) tx.tables.timelines.put({ ...timeline, lastMsgId: BigInt(count) }, idText(id));
  const members = tx.tables.participants.where("chat = ?", idText(id));
  for (const { userId } of members) {
    // With 40 messages the difference would be -80, and Math.max keeps the mark at 0.
    moveMark(tx, idText(userId), idText(timelineId), Math.max(0, count - UNREAD));
  }
}
