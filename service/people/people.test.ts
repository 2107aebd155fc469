/*
 * Drives the people methods through a running test service, as a client would, and checks answers,
 * refusals and the events that others hear. Each test gets a new service and the same two people,
 * so nothing carries over. `outcomeOf` turns a call into one word, `done` or the name of the
 * refusal. Limits and endings are reached by advancing the service's clock, not by waiting.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { PresenceMode, PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { afterEach, beforeEach, expect, test } from "vitest";
import { dayMs } from "@/lib/durations";
import { eventsDuring, makeCommunity, outcomeOf } from "../chats/test-tools";
import { idOf } from "../core/ids";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;

beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Анна Лебедева", handle: "anna" });
  oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
});
afterEach(() => service.stop());

const setHandle = (user: TestUser, handle: string) =>
  outcomeOf(service.as(user).user.setHandle({ handle }));
/**
 * `about` says for whom the handle is judged; left empty, it is judged for the person who asks.
 */
const verdictOf = async (user: TestUser, handle: string, about = {}) =>
  (await service.as(user).user.checkHandle({ handle, ...about })).verdict;

test("people and chats share one namespace, whatever the case", async () => {
  const { id: chatId } = await makeCommunity(service, anna, [], { handle: "Launch" });
  const { AVAILABLE, OCCUPIED, RESERVED } = HandleAvailability;
  expect(await verdictOf(oleg, "ANNA")).toBe(OCCUPIED);
  expect(await verdictOf(oleg, "launch")).toBe(OCCUPIED);
  expect(await verdictOf(oleg, "Support")).toBe(RESERVED);
  // Her own handle counts as free for her, and in the next line the chat's handle for that chat.
  expect(await verdictOf(anna, "Anna")).toBe(AVAILABLE);
  expect(await verdictOf(anna, "launch", { chatId })).toBe(AVAILABLE);
  // For a new chat no present holder is considered, so even her own handle is occupied.
  expect(await verdictOf(anna, "anna", { forNewChat: true })).toBe(OCCUPIED);
  expect(await setHandle(oleg, "launch")).toBe("handle/taken");
  // Empty, two letters, a digit first, a hyphen, Cyrillic letters, and 33 characters.
  for (const malformed of ["", "ab", "1st", "a-b", "анна", "a".repeat(33)]) {
    expect(await setHandle(oleg, malformed)).toBe("validation");
  }
  const { owner } = await service.as(oleg).user.resolveHandle({ handle: "LAUNCH" });
  expect(owner).toMatchObject({ case: "chat", value: { id: chatId } });
  expect(await outcomeOf(service.as(oleg).user.resolveHandle({ handle: "nobody" }))).toBe(
    "notFound",
  );
});

test("a released handle is kept for its last holder for a week", async () => {
  expect(await setHandle(anna, "anna_l")).toBe("done");
  expect(await setHandle(oleg, "anna")).toBe("handle/cooldown");
  const { verdict, untilMs } = await service.as(oleg).user.checkHandle({ handle: "anna" });
  expect(verdict).toBe(HandleAvailability.COOLDOWN);
  // Stops one second before the cooldown ends, so the refusal below shows that the full term
  // holds. `untilMs` is a bigint and must become a number before it is reckoned with the clock's.
  service.clock.advance(Number(untilMs) - service.clock.now() - 1000);
  expect(await setHandle(oleg, "anna")).toBe("handle/cooldown");
  // The last holder needn't wait, and the day's limit on changes is long past by now.
  expect(await setHandle(anna, "anna")).toBe("done");
  expect(await verdictOf(oleg, "anna_l")).toBe(HandleAvailability.COOLDOWN);
});

test("a handle changes once a day, but the first one comes when it is wanted", async () => {
  const late = await service.createUser({ name: "Late" });
  expect(await setHandle(late, "late")).toBe("done");
  // The first handle used up nothing, so this is the day's one change and `latest` would be the
  // second.
  expect(await setHandle(late, "later")).toBe("done");
  expect(await setHandle(late, "latest")).toBe("rateLimit");
  expect(await setHandle(late, "Later")).toBe("done"); // The same handle, spelt anew.
  service.clock.advance(dayMs + 1);
  expect(await setHandle(late, "latest")).toBe("done");

  // Going private in between makes no further change of it.
  const { id: chatId } = await makeCommunity(service, anna, [], { handle: "one_chat" });
  const change = (handle: string) =>
    outcomeOf(service.as(anna).chat.updateChat({ chatId, handle }));
  const outcomes = [];
  // Run in turn, for each outcome rests on those before. `three_chat` is refused although the chat
  // has no handle at that moment: unlike a person's first handle, it follows one already changed
  // today.
  for (const handle of ["", "two_chat", "", "three_chat"]) outcomes.push(await change(handle));
  expect(outcomes).toEqual(["done", "done", "done", "rateLimit"]);
});

test("a verified person keeps the handle", async () => {
  service.verify(anna);
  expect(await verdictOf(anna, "anna_l")).toBe(HandleAvailability.FROZEN);
  expect(await setHandle(anna, "anna_l")).toBe("handle/frozen");
  // Setting what she already has is no change, so it passes.
  expect(await setHandle(anna, "anna")).toBe("done");
});

test("status and presence mode end by themselves, and those who know the person hear of it", async () => {
  // Three ways to stand to Anna: the stranger has no tie, the friend holds her as a contact, Oleg
  // shares a chat with her.
  const stranger = await service.createUser({ name: "Stranger" });
  const friend = await service.createUser({ name: "Friend" });
  await service.as(friend).user.addContact({ userId: idOf(anna.id) });
  await makeCommunity(service, oleg, [anna]);
  const endsAtMs = BigInt(service.clock.now() + 60_000);
  const { user } = service.as(anna);
  await user.setPresence({ mode: PresenceMode.DND, untilMs: endsAtMs });
  expect(await outcomeOf(user.setCustomStatus({ emoji: "Admin" }))).toBe("validation");
  await user.setCustomStatus({ emoji: "🌲", text: "in the woods", expiresAtMs: endsAtMs });
  const over = {
    case: "peerUpdated",
    value: { user: { presenceMode: PresenceMode.AUTO, statusEmoji: "", statusText: "" } },
  };
  // The last event is enough: should mode and status end in two steps, it shows the person after
  // both. Undefined means that nothing was heard.
  const whileTimePasses = async (whose: TestUser, ms: number) =>
    (await eventsDuring(service, whose, async () => service.clock.advance(ms))).at(-1);
  // One second short of the end; the 2000 ms below cross it.
  expect(await whileTimePasses(oleg, 59_000)).toBeUndefined();
  const heard = await eventsDuring(service, stranger, async () => {
    expect(await whileTimePasses(friend, 2000)).toMatchObject(over);
  });
  expect(heard).toEqual([]);
  expect((await user.getUsers({ userIds: [idOf(anna.id) ?? {}] })).users).toMatchObject([
    over.value.user,
  ]);
});

test("what one person may do with another follows from settings, blocks and chats", async () => {
  const relation = async () =>
    (await service.as(anna).user.resolveHandle({ handle: "@oleg" })).relation;
  const { EVERYBODY, CONTACTS, NOBODY } = PrivacyAudience;
  const allow = (privacyDm: PrivacyAudience, privacyInvites = privacyDm) =>
    service.as(oleg).user.updateSettings({ privacyDm, privacyInvites });
  const all = { canDm: true, dmInstant: true, canInvite: true, blockedByMe: false };

  await service.as(anna).user.blockUser({ userId: idOf(oleg.id) });
  expect(await relation()).toMatchObject({ ...all, blockedByMe: true });
  await service.as(anna).user.unblockUser({ userId: idOf(oleg.id) });
  await allow(CONTACTS);
  // CONTACTS leaves `canDm` true and takes away only the instant way.
  expect(await relation()).toMatchObject({ ...all, dmInstant: false, canInvite: false });
  // What counts is the list of the one who set the rule, so Oleg adds Anna, not the other way
  // round.
  await service.as(oleg).user.addContact({ userId: idOf(anna.id) });
  expect(await relation()).toMatchObject(all);
  await allow(NOBODY);
  expect(await relation()).toMatchObject({ canDm: false, dmInstant: false, canInvite: false });
  // Opened again first, so that the refusal below can only come from the block.
  await allow(EVERYBODY);
  await service.as(oleg).user.blockUser({ userId: idOf(anna.id) });
  expect(await relation()).toMatchObject({ canDm: false, dmInstant: false, canInvite: false });
});

test("a change of the settings keeps the others, and an empty list is a change", async () => {
  const { user } = service.as(anna);
  const app = new TextEncoder().encode('{"theme":"dark"}');
  await user.updateSettings({ app, notifyEmailKinds: { kinds: [1, 2] }, locale: "ru" });
  // A `notifyEmailKinds` that is present but empty clears the list, while `locale` and `app`, left
  // out, keep their values.
  const { settings } = await user.updateSettings({ notifyEmailKinds: {}, notifyPush: false });
  const expected = { notifyPush: false, notifyEmailKinds: [], locale: "ru", app };
  expect(settings).toMatchObject({ ...expected, privacyDm: PrivacyAudience.EVERYBODY });
});

test("searches find people by name or handle, and only chats that may be seen", async () => {
  const find = async (query: string) =>
    (await service.as(oleg).user.searchUsers({ query })).hits.map(({ user }) => user?.displayName);
  expect(await find("ЛЕБ")).toEqual(["Анна Лебедева"]);
  expect(await find("@ann")).toEqual(["Анна Лебедева"]);
  // Whoever searches isn't among their own hits.
  expect(await find("oleg")).toEqual([]);
  // Taken as an SQL pattern, `%` would match everybody.
  expect(await find("%")).toEqual([]);
  await service.createUser({ name: "Семён", handle: "semyon" });
  // `е` and `ё` count as one letter, in either case.
  expect([await find("семен"), await find("СЕМЁН")]).toEqual([["Семён"], ["Семён"]]);

  await makeCommunity(service, anna, [], { title: "Лес", handle: "forest", kind: ChatKind.FORUM });
  // It has no handle and Oleg isn't a member, so this is the one he must not find.
  await makeCommunity(service, anna, [], { title: "Тайный лес" });
  await makeCommunity(service, anna, [oleg], { title: "Наш лес" });
  const { hits } = await service.as(oleg).chat.searchChats({ query: "лес" });
  expect(
    hits.map(({ chat, isMember, participantsCount }) => [chat?.title, isMember, participantsCount]),
  ).toEqual([
    ["Лес", false, 1],
    ["Наш лес", true, 2],
  ]);
  // Anna's own list has all three, the hidden one included.
  const { ownedChats } = await service.as(anna).user.getAccountDeletionEligibility({});
  expect(ownedChats.length).toBe(3);
});
