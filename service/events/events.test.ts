/*
 * Runs the event methods through a started test service, the way a client would call them. Service
 * and users are shared by all the tests, while each test gets a new chat and a start two hours
 * ahead on the service's clock. The helpers build requests from these variables, then read the
 * agenda and the notifications back for that one chat, since rows of earlier tests stay with the
 * same users. What a test does to the users themselves, such as a block, has to be undone before
 * the next one.
 */
import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { dayMs, hourMs, minuteMs } from "@/lib/durations";
import { eventsDuring, makeCommunity, outcomeOf } from "../chats/test-tools";
import { idOf } from "../core/ids";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
let chat: Chat;
let start: number;
beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna" });
  oleg = await service.createUser({ name: "Oleg" });
});
afterAll(() => service.stop());
beforeEach(async () => {
  chat = await makeCommunity(service, anna, [oleg]);
  // Counted from the service's clock, which tests move by hand. Two hours leave room for the
  // reminder, due 1.75 hours from now.
  start = service.clock.now() + 2 * hourMs;
});

/**
 * A function, so that it reads the chat and start of the running test. The given fields come last
 * and replace the defaults.
 */
const meeting = (fields = {}) => ({
  chatId: chat.id,
  title: "Stand-up",
  startsAtMs: BigInt(start),
  durationMin: 30,
  timezone: "UTC",
  ...fields,
});
const make = async (fields = {}, user = anna) =>
  (await service.as(user).event.upsertEvent(meeting(fields))).event;
const agenda = async (user: TestUser, days = 8) => {
  // The range begins at the very start, so the first occurrence is in it. Eight days hold two
  // occurrences of a weekly series, on day 0 and day 7.
  const range = { fromMs: BigInt(start), toMs: BigInt(start + days * dayMs) };
  const { items } = await service.as(user).event.getAgenda(range);
  return items.filter(({ event }) => String(event?.chatId?.value) === String(chat.id?.value));
};
/**
 * Narrowed to the current chat, as both users collect notifications from one test to the next.
 */
const rings = async (user: TestUser, kind: NotificationKind) =>
  (await service.as(user).notification.listNotifications({})).notifications.filter(
    (row) => row.kind === kind && String(row.chatId?.value) === String(chat.id?.value),
  );

test("a new event is announced, and a change leaves alone what it doesn't name", async () => {
  const told = await eventsDuring(service, chat, () => make({ rrule: "FREQ=WEEKLY" }));
  expect(told.map((event) => event.case)).toEqual(["eventUpserted"]);
  const [item] = await agenda(oleg);
  const { messages } = await service
    .as(oleg)
    .timeline.getHistory({ timelineId: chat.timelineId, direction: 1 });
  // The message and the event must point at each other: the event keeps the message's id, the
  // message the event's.
  expect(messages.at(-1)).toMatchObject({
    msgId: item?.event?.announceMsgId,
    action: { kind: { case: "eventCreated", value: { eventId: item?.event?.id } } },
  });
  expect(await rings(oleg, NotificationKind.EVENT_CREATED)).toMatchObject([
    { snippet: "Stand-up" },
  ]);
  // Whoever makes an event isn't notified of it.
  expect(await rings(anna, NotificationKind.EVENT_CREATED)).toEqual([]);

  const eventId = item?.event?.id;
  // The request has no rule, so the weekly one stays. The title comes back with its outer spaces
  // cut and the inner ones joined.
  expect(await make({ eventId, title: " Sit  down ", callId: chat.callId })).toMatchObject({
    title: "Sit down",
    rrule: "FREQ=WEEKLY",
    callId: chat.callId,
  });
  // An empty rule is not a missing one: it ends the series. Of the two weekly occurrences in the
  // eight days, one is left.
  expect(await make({ eventId, rrule: "", clearCall: true })).toMatchObject({ rrule: "" });
  expect(await agenda(oleg)).toHaveLength(1);
});

test("a forum has events too, though nothing to read of its own", async () => {
  // The helpers read this variable when they are called, so from here on they work on the forum.
  chat = await makeCommunity(service, anna, [oleg], { kind: ChatKind.FORUM });
  expect((await make())?.announceMsgId).toBeUndefined();
  expect(await agenda(oleg)).toMatchObject([{ event: { title: "Stand-up" } }]);
  expect(await rings(oleg, NotificationKind.EVENT_CREATED)).toHaveLength(1);
});

test("only who may manages events, and nonsense is refused", async () => {
  const outcome = (fields: object, user = anna) => outcomeOf(make(fields, user));
  // Oleg is a member without the right, the stranger not even a member. Membership is checked
  // first, which is why the refusals differ.
  expect(await outcome({}, oleg)).toBe("chat/permissionDenied");
  const stranger = await service.createUser({ name: "Stranger" });
  expect(await outcome({}, stranger)).toBe("chat/notParticipant");
  // Each entry spoils one field of a valid request. 1441 is a minute more than a day, and the last
  // one is a well-formed id that isn't the chat's room.
  for (const fields of [
    { title: " " },
    { durationMin: 0 },
    { durationMin: 1441 },
    { startsAtMs: 0n },
    { timezone: "Mars/Crater" },
    { rrule: "FREQ=SECONDLY" },
    { callId: oleg.id && idOf(oleg.id) },
  ]) {
    expect(await outcome(fields)).toBe("validation");
  }
  // The range of one millisecond is only there to make the call valid; what counts is the list of
  // chats that comes with the agenda.
  const manages = async () =>
    (await service.as(oleg).event.getAgenda({ fromMs: 0n, toMs: 1n })).manageableChatIds;
  expect(await manages()).toEqual([]);
  const role = { chatId: chat.id, name: "Host", permissions: [ChatPermission.MANAGE_EVENTS] };
  const roleId = (await service.as(anna).chat.upsertRole(role)).role?.id;
  const assigned = { chatId: chat.id, userId: idOf(oleg.id), roleIds: roleId ? [roleId] : [] };
  await service.as(anna).chat.assignRoles(assigned);
  expect(await manages()).toEqual([chat.id]);
  expect(await outcome({}, oleg)).toBe("done");
});

test("who is blocked reaches nobody by an event in their direct chat", async () => {
  const { chat: direct } = await service.as(anna).invite.requestDm({ userId: idOf(oleg.id) });
  // Made before the block, so that changing a known event can be tried as well as making a new
  // one.
  const known = await make({ chatId: direct?.id }, oleg);
  await service.as(anna).user.blockUser({ userId: idOf(oleg.id) });
  const again = { chatId: direct?.id, title: "Answer me" };
  for (const fields of [again, { ...again, eventId: known?.id }]) {
    expect(await outcomeOf(make(fields, oleg))).toBe("user/blocked");
  }
  // Later tests use the same two users and need them on speaking terms.
  await service.as(anna).user.unblockUser({ userId: idOf(oleg.id) });
});

test("an answer counts for the series, and another one for its day", async () => {
  const event = await make({ rrule: "FREQ=DAILY" });
  const eventId = event?.id;
  // Without a day the answer is for the whole series. With one it names the exact moment of that
  // occurrence: day 1 is start plus 24 hours, which holds as the zone is UTC.
  const answer = (user: TestUser, status: RsvpStatus, day?: number) =>
    service.as(user).event.setRsvp({
      eventId,
      status,
      occurrenceAtMs: day === undefined ? undefined : BigInt(start + day * dayMs),
    });
  const { GOING, DECLINED, UNSPECIFIED } = RsvpStatus;
  await answer(anna, GOING);
  await answer(oleg, GOING);
  // An answer for a single day isn't told to the chat, unlike one for the series further down.
  const silence = await eventsDuring(service, chat, () => answer(oleg, DECLINED, 1));
  expect(silence).toEqual([]);
  // Three days give days 0, 1 and 2. Oleg's refusal lowers the count from 2 to 1 on day 1 alone.
  const counts = (await agenda(oleg, 3)).map(({ goingCount, myRsvp }) => [goingCount, myRsvp]);
  expect(counts).toEqual([
    [2, GOING],
    [1, DECLINED],
    [2, GOING],
  ]);
  // Half a day after the start nothing takes place, so there is nothing to answer.
  expect(await outcomeOf(answer(oleg, GOING, 0.5))).toBe("validation");
  const answers = async () =>
    (await service.as(anna).event.listChatEvents({ chatId: chat.id })).rsvps.length;
  // Two answers for the series, Anna's and Oleg's. The one for day 1 is left out of this list.
  expect(await answers()).toBe(2);
  // The unspecified status takes an answer back, and the chat hears of it as status 0.
  const told = await eventsDuring(service, chat, () => answer(anna, UNSPECIFIED));
  expect(told).toMatchObject([{ case: "eventRsvpUpserted", value: { rsvp: { status: 0 } } }]);
  // With Anna's answer withdrawn, Oleg's is the last one, and it goes when he leaves.
  await service.as(oleg).chat.leaveChat({ chatId: chat.id });
  expect(await answers()).toBe(0);
});

test("who goes is reminded a quarter of an hour before, each time once", async () => {
  const event = await make({ rrule: "FREQ=DAILY;COUNT=2" });
  const eventId = event?.id;
  await service.as(oleg).event.setRsvp({ eventId, status: RsvpStatus.GOING });
  const soon = () => rings(oleg, NotificationKind.EVENT_SOON);
  // The reminder is due after 1.75 hours: at 1.7 there is none yet, at 1.8 there is one.
  service.clock.advance(1.7 * hourMs);
  expect(await soon()).toEqual([]);
  service.clock.advance(0.1 * hourMs);
  expect(await soon()).toMatchObject([{ snippet: "Stand-up", eventId }]);
  // The next reminder is kept in the database, so a restart neither loses it nor sends the first
  // one again.
  await service.restart();
  service.clock.advance(start - service.clock.now());
  expect(await soon()).toHaveLength(1);
  // Ten minutes before the second occurrence, and so past its reminder.
  service.clock.advance(dayMs - 10 * minuteMs);
  expect(await soon()).toHaveLength(2);
  // Making an event isn't an answer: Anna never said she goes.
  expect(await rings(anna, NotificationKind.EVENT_SOON)).toEqual([]);

  const told = await eventsDuring(service, chat, () =>
    service.as(anna).event.deleteEvent({ eventId }),
  );
  expect(told).toMatchObject([{ case: "eventDeleted", value: { eventId } }]);
  // Deleting the event also takes away the reminders already sent.
  expect(await soon()).toEqual([]);
});
