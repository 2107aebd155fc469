import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { dayMs, minuteMs } from "@/lib/durations";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import type { Steps } from "../core/turns";
import { notify } from "../notifications/notify";
import { Answers } from "./answers";
import { occurrences } from "./recurrence";

/** The next occurrence of each event that people are still to be reminded of. */
export const reminderLayout = `
  CREATE TABLE reminders (event TEXT PRIMARY KEY, occursAtMs INTEGER) WITHOUT ROWID;
  CREATE INDEX reminders_by_time ON reminders (occursAtMs);
`;

const BEFORE_MS = 15 * minuteMs;
/** Series with longer pauses are planned anew when they are changed. */
const AHEAD_MS = 5 * 366 * dayMs;

/** Notes the first occurrence whose reminder is due after a moment. */
export function planReminder(tx: Transaction, event: ChatEvent, afterMs: number): void {
  const eventId = idText(event.id);
  const from = afterMs + BEFORE_MS + 1;
  const { value: next } = occurrences(event, from, from + AHEAD_MS).next();
  tx.database.run("DELETE FROM reminders WHERE event = ?", eventId);
  if (next === undefined) return;
  tx.database.run("INSERT INTO reminders (event, occursAtMs) VALUES (?, ?)", eventId, next);
}

const plannedAt = (tx: Transaction, eventId: string): number | undefined =>
  tx.database.one<{ at: number }>("SELECT occursAtMs AS at FROM reminders WHERE event = ?", eventId)
    ?.at;

function remind(tx: Transaction, event: ChatEvent, occursAtMs: number): void {
  const { id, chatId, title, durationMin } = event;
  // The service may have stood still meanwhile.
  if (occursAtMs + durationMin * minuteMs <= tx.now) return;
  const eventId = idText(id);
  for (const userId of new Answers(tx, [eventId]).going(eventId, occursAtMs)) {
    const kind = NotificationKind.EVENT_SOON;
    notify(tx, userId, { kind, chatId, eventId: id, snippet: title });
  }
}

/** Tells people a quarter of an hour before what they go to, event by event. */
export function* remindOfDue(engine: Engine, now: number): Steps {
  const due = engine.database.all<{ event: string; occursAtMs: number }>(
    "SELECT event, occursAtMs FROM reminders WHERE occursAtMs <= ?",
    now + BEFORE_MS,
  );
  for (const { event: eventId, occursAtMs } of due) {
    engine.transact((tx) => {
      const event = tx.tables.chatEvents.get(eventId);
      // It may have been moved or deleted meanwhile.
      if (!event || plannedAt(tx, eventId) !== occursAtMs) return;
      for (const at of occurrences(event, occursAtMs, now + BEFORE_MS + 1)) remind(tx, event, at);
      planReminder(tx, event, now);
    });
    yield;
  }
}

export const reminders = (engine: Engine): DueJob => ({
  next: () => {
    const sql = "SELECT MIN(occursAtMs) AS atMs FROM reminders";
    const first = engine.database.one<{ atMs: number | null }>(sql)?.atMs;
    return first == null ? null : first - BEFORE_MS;
  },
  run: (now) => remindOfDue(engine, now),
});
