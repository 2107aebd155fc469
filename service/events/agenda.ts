import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { rightsOf } from "../chats/access";
import { idText } from "../core/ids";
import { invalid } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { chatsOfMember } from "../sync/my-streams";
import { Answers } from "./answers";
import { occurrences } from "./recurrence";

const MINUTE_MS = 60_000;
const LONGEST_RANGE_MS = 400 * 24 * 60 * MINUTE_MS;

const withEvents = ({ kind }: Chat) => kind !== ChatKind.SAVED;

/** Everything that takes place in a person's chats and starts from one moment on and before another. */
export function agendaOf(tx: Transaction, me: string, fromMs: number, toMs: number) {
  if (toMs - fromMs > LONGEST_RANGE_MS) throw invalid("the agenda shows a year at most");
  const { chatEvents, files } = tx.tables;
  const chats = chatsOfMember(tx, me).filter(withEvents);
  const chatIds = JSON.stringify(chats.map(({ id }) => idText(id)));
  const events = chatEvents.where(
    "chat IN (SELECT value FROM json_each(?)) AND starts < ?",
    chatIds,
    toMs,
  );
  const answers = new Answers(
    tx,
    events.map(({ id }) => idText(id)),
  );
  const found = events.flatMap((event) => {
    const eventId = idText(event.id);
    return Array.from(occurrences(event, fromMs, toMs), (at) => ({ event, eventId, at }));
  });
  found.sort((a, b) => a.at - b.at || (a.eventId < b.eventId ? -1 : 1));
  const covers = new Set(found.map(({ event }) => idText(event.coverFileId)));
  return {
    items: found.map(({ event, eventId, at }) => ({
      event,
      occursAtMs: BigInt(at),
      endsAtMs: BigInt(at + event.durationMin * MINUTE_MS),
      goingCount: answers.going(eventId, at).length,
      myRsvp: answers.of(eventId, me, at),
    })),
    coverFiles: [...covers].flatMap((id) => files.get(id) ?? []),
    manageableChatIds: chats
      .filter((chat) => rightsOf(tx, chat, me).has(ChatPermission.MANAGE_EVENTS))
      .flatMap(({ id }) => id ?? []),
  };
}
