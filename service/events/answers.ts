import { create } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { type EventRsvp, EventRsvpSchema, RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { idOf, idText } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** A person's answer for a whole event. */
export const answerOf = (tx: Transaction, eventId: string, userId: string): EventRsvp | undefined =>
  tx.tables.rsvps.get(eventId, userId, 0);

const statuses = new Set([RsvpStatus.GOING, RsvpStatus.DECLINED, RsvpStatus.MAYBE]);
export const isAnswer = (status: RsvpStatus): boolean => statuses.has(status);

/** Stores an answer, or takes one back, and tells those who see it. Answers what stands now. */
export function putAnswer(tx: Transaction, chatId: string, rsvp: EventRsvp): EventRsvp | undefined {
  const { status, occurrenceAtMs } = rsvp;
  const [eventId, userId] = [idText(rsvp.eventId), idText(rsvp.userId)];
  if (isAnswer(status)) tx.tables.rsvps.put(rsvp);
  else tx.tables.rsvps.delete(eventId, userId, occurrenceAtMs ?? 0);
  // Others see answers for whole events only.
  if (occurrenceAtMs === undefined)
    tx.toChat(chatId, { case: "eventRsvpUpserted", value: { rsvp } });
  tx.toUser(userId, { case: "eventRsvpChanged", value: { rsvp } });
  return isAnswer(status) ? rsvp : undefined;
}

/** Who leaves a chat no longer comes to its events. */
export function withdrawAnswers(tx: Transaction, chat: Chat, userId: string): void {
  const chatId = idText(chat.id);
  const given = tx.tables.rsvps.where(
    "user = ? AND event IN (SELECT id FROM chat_events WHERE chat = ?)",
    userId,
    chatId,
  );
  for (const { eventId, occurrenceAtMs } of given) {
    const withdrawn = create(EventRsvpSchema, { eventId, userId: idOf(userId), occurrenceAtMs });
    putAnswer(tx, chatId, withdrawn);
  }
}

/** What everybody has answered to some events, with what counts for a single occurrence. */
export class Answers {
  /** By event, then by person, then by occurrence; 0 is the whole event. */
  readonly #statuses = new Map<string, Map<string, Map<number, RsvpStatus>>>();

  constructor(tx: Transaction, eventIds: readonly string[]) {
    const listed = "event IN (SELECT value FROM json_each(?))";
    for (const rsvp of tx.tables.rsvps.where(listed, JSON.stringify(eventIds))) {
      const [eventId, userId] = [idText(rsvp.eventId), idText(rsvp.userId)];
      const people = this.#statuses.get(eventId) ?? new Map();
      const own = people.get(userId) ?? new Map();
      this.#statuses.set(eventId, people.set(userId, own));
      own.set(Number(rsvp.occurrenceAtMs ?? 0n), rsvp.status);
    }
  }

  /** An answer for the occurrence says more than one for the whole series. */
  of(eventId: string, userId: string, occursAtMs: number): RsvpStatus {
    const own = this.#statuses.get(eventId)?.get(userId);
    return own?.get(occursAtMs) ?? own?.get(0) ?? RsvpStatus.UNSPECIFIED;
  }

  going(eventId: string, occursAtMs: number): string[] {
    const people = this.#statuses.get(eventId)?.keys() ?? [];
    return [...people].filter(
      (userId) => this.of(eventId, userId, occursAtMs) === RsvpStatus.GOING,
    );
  }
}
