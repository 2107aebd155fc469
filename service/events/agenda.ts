import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import {
  type AgendaItem,
  AgendaItemSchema,
  type GetAgendaResponseSchema,
} from "@proto/ulmera/v1/rpc/event_pb";
import { dayMs, minuteMs } from "@/lib/durations";
import { rightsOf } from "../chats/access";
import { idText } from "../core/ids";
import type { LongCall } from "../core/methods";
import { invalid } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import type { Steps } from "../core/turns";
import { chatsOfMember } from "../sync/my-streams";
import { Answers } from "./answers";
import { occurrences } from "./recurrence";

const LONGEST_RANGE_MS = 400 * dayMs;
/** Chats that are looked at in one step. */
const CHATS = 100;

const withEvents = ({ kind }: Chat) => kind !== ChatKind.SAVED;

/**
 * Everything that takes place in a person's chats and starts from one moment on and before another,
 * worked out event by event: even a series that never takes place again has to be followed.
 */
export function* agendaOf(
  { look, me }: LongCall,
  fromMs: number,
  toMs: number,
): Steps<MessageInitShape<typeof GetAgendaResponseSchema>> {
  if (toMs - fromMs > LONGEST_RANGE_MS) throw invalid("the agenda shows a year at most");
  const { chatIds, events, answers } = look((tx) => {
    const chats = chatsOfMember(tx, me).filter(withEvents);
    const chatIds = chats.map(({ id }) => idText(id));
    const events = tx.tables.chatEvents.where(
      "chat IN (SELECT value FROM json_each(?)) AND starts < ? ORDER BY id",
      JSON.stringify(chatIds),
      toMs,
    );
    const eventIds = events.map(({ id }) => idText(id));
    return { chatIds, events, answers: new Answers(tx, eventIds) };
  });
  const items: AgendaItem[] = [];
  for (const event of events) {
    yield;
    const eventId = idText(event.id);
    for (const at of occurrences(event, fromMs, toMs)) {
      items.push(
        create(AgendaItemSchema, {
          event,
          occursAtMs: BigInt(at),
          endsAtMs: BigInt(at + event.durationMin * minuteMs),
          goingCount: answers.going(eventId, at).length,
          myRsvp: answers.of(eventId, me, at),
        }),
      );
    }
  }
  yield;
  // Events come by their ids, and those that begin together stay so.
  items.sort((a, b) => Number(a.occursAtMs - b.occursAtMs));
  const manageableChatIds: Uuid[] = [];
  for (let index = 0; index < chatIds.length; index += CHATS) {
    yield;
    const some = chatIds.slice(index, index + CHATS);
    manageableChatIds.push(...look((tx) => manageable(tx, me, some)));
  }
  const covers = new Set(items.map(({ event }) => idText(event?.coverFileId)));
  const coverFiles = look((tx) => [...covers].flatMap((id) => tx.tables.files.get(id) ?? []));
  return { items, coverFiles, manageableChatIds };
}

/** Those of the chats in which a person may make events. */
const manageable = (tx: Transaction, me: string, chatIds: readonly string[]): Uuid[] =>
  chatIds
    .flatMap((id) => tx.tables.chats.get(id) ?? [])
    .filter((chat) => rightsOf(tx, chat, me).has(ChatPermission.MANAGE_EVENTS))
    .flatMap(({ id }) => id ?? []);
