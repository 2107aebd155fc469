/*
 * Answers the calls that make, change, delete, list and answer the events of a chat. A call that
 * changes an event finds it first, then checks the caller against the event's own chat, and only
 * then writes. A new event passes through changedEvent and announce before it is stored, a known
 * one through changedEvent alone; both then get their reminder planned anew and are sent to the
 * chat. Everything about one call happens in its transaction. Deleting goes through removeEvent,
 * which also serves chats that are gone.
 */
import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import {
  type ChatEvent,
  ChatEventSchema,
  EventRsvpSchema,
  RsvpStatus,
} from "@proto/ulmera/v1/domain/event_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { EventService, UpsertEventRequest } from "@proto/ulmera/v1/rpc/event_pb";
import {
  isMember,
  memberIds,
  requireChat,
  requireMember,
  requireReader,
  requireRight,
} from "../chats/access";
import { idOf, idsOf, idText } from "../core/ids";
import type { Call, Handlers } from "../core/methods";
import { invalid, notFound } from "../core/refusals";
import { nameOf, textOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { requireUnblocked } from "../messages/may-send";
import { postAction } from "../messages/post";
import { forgetNotificationsAbout, notify } from "../notifications/notify";
import { pictureAfter } from "../records/file-refs";
import { agendaOf } from "./agenda";
import { answerOf, isAnswer, putAnswer } from "./answers";
import { occurrences, readRule } from "./recurrence";
import { planReminder } from "./reminders";
import { isTimeZone } from "./zoned-time";

const TITLE = 200;
const DESCRIPTION = 4096;
/**
 * Checked before the rule is read, so an overlong text is never parsed.
 */
const LONGEST_RULE = 500;
const DAY_MIN = 24 * 60;
/** What clocks and calendars can show. */
const LATEST_MS = Date.UTC(9999, 0);

/** Refuses whoever may not make and change the events of a chat. */
function requireManager(tx: Transaction, chatId: string, userId: string): Chat {
  // Membership comes before the right, so a stranger is told that they aren't in the chat, not
  // that they lack a permission.
  const chat = requireMember(tx, chatId, userId);
  if (chat.kind === ChatKind.SAVED) throw invalid("events are for several people");
  requireRight(tx, chat, userId, ChatPermission.MANAGE_EVENTS);
  return chat;
}

/**
 * Gives an event or throws, without asking who wants it. Callers have to check the user against
 * the event's chatId themselves.
 */
function requireEvent(tx: Transaction, id: Uuid | undefined): ChatEvent {
  const event = tx.tables.chatEvents.get(idText(id));
  if (!event) throw notFound("event");
  return event;
}

/**
 * Clearing wins over a room named in the same request. Without either the current room stays, and
 * a named room must be the chat's own, so an event can't lead into the call of another chat.
 */
function roomAfter(chat: Chat, request: UpsertEventRequest, current: Uuid | undefined) {
  if (request.clearCall) return undefined;
  if (!idText(request.callId)) return current;
  if (idText(request.callId) !== idText(chat.callId)) throw invalid("not the room of this chat");
  return chat.callId;
}

/** An event after a request: what that leaves out stays as it is. */
function changedEvent(
  tx: Transaction,
  chat: Chat,
  known: ChatEvent,
  request: UpsertEventRequest,
): ChatEvent {
  // Start and length have no fallback to the known event, so a change has to send them again: left
  // out, they are 0 and refused below.
  const { startsAtMs, durationMin } = request;
  // An empty rule replaces the old one and makes a single event of a series; only a missing one
  // keeps it. For the zone, empty counts as missing, and a new event falls back to UTC.
  const rrule = request.rrule ?? known.rrule;
  const timezone = request.timezone || known.timezone || "UTC";
  // The upper bound is the first moment of the year 9999 and itself refused. Comparing a bigint
  // with a number is exact here.
  if (startsAtMs <= 0 || startsAtMs >= LATEST_MS) throw invalid("no such time");
  if (durationMin < 1 || durationMin > DAY_MIN) throw invalid("an event takes up to a day");
  // An empty rule means a single event and needs no reading. One that can't be read must stop
  // here, since occurrences would silently take it for a single event.
  if (rrule && (rrule.length > LONGEST_RULE || !readRule(rrule))) {
    throw invalid("the rule can't be followed");
  }
  if (!isTimeZone(timezone)) throw invalid("no such time zone");
  // The known event comes first, so that its id, chat and announceMsgId survive a change.
  return {
    ...known,
    title: nameOf(request.title, TITLE),
    description: textOf(request.description, DESCRIPTION),
    startsAtMs,
    durationMin,
    rrule,
    timezone,
    callId: roomAfter(chat, request, known.callId),
    coverFileId: request.clearCover
      ? undefined
      : pictureAfter(tx, request.coverFile, known.coverFileId),
  };
}

/** Says in the chat, and to everybody in it, that there is a new event. */
function announce({ tx, me }: Call, chat: Chat, event: ChatEvent): ChatEvent {
  const { id: eventId, title, startsAtMs } = event;
  const value = { eventId, title, startsAtMs };
  // A forum has no messages of its own that anybody could see.
  const message =
    chat.kind === ChatKind.FORUM
      ? undefined
      : postAction(tx, chat, me, { case: "eventCreated", value });
  // The one who made the event is left out. In a forum these notifications are sent all the same,
  // though no message is posted.
  for (const userId of memberIds(tx, chat).filter((id) => id !== me)) {
    const kind = NotificationKind.EVENT_CREATED;
    const fields = { kind, chatId: chat.id, eventId, snippet: title };
    notify(tx, userId, { ...fields, actorUserIds: idsOf([me]) });
  }
  // Nothing is stored here: the caller has to put the returned event, or the link to its message
  // is lost.
  return { ...event, announceMsgId: message?.msgId };
}

/**
 * Removes an event with all that hangs on it, and tells nobody. Callers who want the chat to know
 * send that themselves.
 */
function removeEvent(tx: Transaction, eventId: string): void {
  tx.tables.chatEvents.delete(eventId);
  tx.tables.rsvps.deleteWhere("event = ?", eventId);
  // A row left behind would stay due for good, as remindOfDue passes over a missing event without
  // removing its row.
  tx.database.run("DELETE FROM reminders WHERE event = ?", eventId);
  forgetNotificationsAbout(tx, "event", eventId);
}

/** The events of a chat that is gone. */
export function removeEventsOf(tx: Transaction, chatId: string): void {
  for (const { id } of tx.tables.chatEvents.where("chat = ?", chatId)) removeEvent(tx, idText(id));
}

export const eventMethods: Handlers<typeof EventService> = {
  upsertEvent(call, request) {
    const { tx, me } = call;
    const knownId = idText(request.eventId);
    const known = knownId ? requireEvent(tx, request.eventId) : undefined;
    // The chat of a known event wins over the one in the request. Otherwise somebody could name a
    // chat they manage and change an event of another.
    const chat = requireManager(tx, idText(known?.chatId ?? request.chatId), me);
    requireUnblocked(tx, chat, me);
    const blank = create(ChatEventSchema, { id: idOf(tx.newId()), chatId: chat.id });
    // Throws on bad input before anything is announced, so a refused request leaves no message
    // behind.
    const changed = changedEvent(tx, chat, known ?? blank, request);
    const event = known ? changed : announce(call, chat, changed);
    // Stored after the announcement, which adds the message's id.
    tx.tables.chatEvents.put(event);
    // Replaces the plan made for the old time or rule. The search starts just past a quarter of an
    // hour from now: an event that begins in ten minutes gets no reminder.
    planReminder(tx, event, tx.now);
    tx.toChat(idText(chat.id), { case: "eventUpserted", value: { event } });
    return { event, rsvp: answerOf(tx, idText(event.id), me) };
  },

  deleteEvent({ tx, me }, { eventId }) {
    // The chat is read from the event before it is removed, as both the check and the message to
    // the chat need it.
    const { chatId } = requireEvent(tx, eventId);
    requireManager(tx, idText(chatId), me);
    removeEvent(tx, idText(eventId));
    tx.toChat(idText(chatId), { case: "eventDeleted", value: { eventId } });
    return {};
  },

  setRsvp({ tx, me }, { eventId, status, occurrenceAtMs }) {
    const event = requireEvent(tx, eventId);
    const chatId = idText(event.chatId);
    // Being in the chat is enough for an answer; the right to manage events isn't asked for.
    requireMember(tx, chatId, me);
    // Unspecified is let through although it is no answer: it withdraws an earlier one.
    if (status !== RsvpStatus.UNSPECIFIED && !isAnswer(status)) throw invalid("no such answer");
    if (occurrenceAtMs !== undefined) {
      const at = Number(occurrenceAtMs);
      // Looks at a single millisecond, so only the exact start of an occurrence passes. For a
      // daily event at 09:00 UTC, tomorrow 09:00 is found and 09:01 isn't.
      if (occurrences(event, at, at + 1).next().done) throw invalid("no such occurrence");
    }
    const rsvp = create(EventRsvpSchema, { eventId, userId: idOf(me), status, occurrenceAtMs });
    return { rsvp: putAnswer(tx, chatId, rsvp) };
  },

  listChatEvents({ tx, me }, request) {
    const chatId = idText(request.chatId);
    const chat = requireChat(tx, chatId);
    // Whoever can't read the chat is refused, while a reader who isn't a member gets an empty
    // answer below.
    requireReader(tx, idText(chat.timelineId), me);
    // Whoever only looks at a chat isn't invited to its events.
    if (!isMember(tx, chat, me)) return {};
    const { chatEvents, rsvps, files } = tx.tables;
    // The id settles the order of events that start at the same moment.
    const events = chatEvents.where("chat = ? ORDER BY starts, id", chatId);
    // Occurrence 0 stands for an answer to the whole series; answers for single days are left out.
    return {
      events,
      rsvps: rsvps.where(
        "occurrence = 0 AND event IN (SELECT id FROM chat_events WHERE chat = ?)",
        chatId,
      ),
      coverFiles: events.flatMap(({ coverFileId }) => files.get(idText(coverFileId)) ?? []),
    };
  },

  getAgenda: {
    // Hands over steps instead of a finished answer, with the bounds turned from bigint into
    // numbers.
    steps: (call, { fromMs, toMs }) => agendaOf(call, Number(fromMs), Number(toMs)),
  },
};
