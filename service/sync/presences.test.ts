import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { makeCommunity } from "../chats/test-tools";
import { idOf, idText } from "../core/ids";
import { localClients } from "../core/local-clients";
import { startTestService, type TestService, type TestUser } from "../testing";
import { TestReader } from "./test-reader";

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
let watcher: TestReader;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());
beforeEach(async () => {
  anna = await service.createUser({ name: "Anna" });
  oleg = await service.createUser({ name: "Oleg" });
  watcher = new TestReader(service, anna);
});

const watch = (...userIds: string[]) =>
  watcher.ask({
    case: "presenceSubscribe",
    value: { userIds: userIds.flatMap((id) => idOf(id) ?? []) },
  });

/** What the watcher was told: who is online, and since when somebody isn't. */
const told = () =>
  watcher.responses
    .splice(0)
    .flatMap((response) => (response.case === "presenceBatch" ? response.value.updates : []))
    .map(({ userId, isOnline, lastSeenAtMs }) => [idText(userId), isOnline || lastSeenAtMs]);

test("a person is online while a stream is open and a little longer", () => {
  watch(oleg.id, anna.id);
  expect(told()).toEqual([
    [oleg.id, undefined],
    [anna.id, true],
  ]);
  const first = new TestReader(service, oleg);
  expect(told()).toEqual([[oleg.id, true]]);
  first.close();
  service.clock.advance(9_000);
  const second = new TestReader(service, oleg);
  service.clock.advance(9_000);
  expect(told()).toEqual([]);
  const left = BigInt(service.clock.now());
  second.close();
  service.clock.advance(10_000);
  const [[who, seen] = []] = told();
  expect(who).toBe(oleg.id);
  expect(Number(seen) - Number(left)).toBeLessThan(1000);
});

test("a focus replaces the one before, unless it is too large", () => {
  watch(oleg.id);
  watch(...Array.from({ length: 201 }, () => anna.id));
  const error = watcher.responses.find(({ case: kind }) => kind === "error");
  expect(error?.value).toMatchObject({ kind: { value: { maxUserIds: 200 } } });
  told();
  const reader = new TestReader(service, oleg);
  expect(told()).toEqual([[oleg.id, true]]);
  watch(anna.id);
  told();
  reader.close();
  service.clock.advance(10_000);
  expect(told()).toEqual([]);
});

test("who shuts others out looks away to them", async () => {
  const contact = await service.createUser({ name: "Tom" });
  const reader = new TestReader(service, oleg);
  new TestReader(service, contact);
  await service.as(oleg).user.updateSettings({ privacyPresence: PrivacyAudience.CONTACTS });
  await service.as(contact).user.blockUser({ userId: idOf(anna.id) });
  watch(oleg.id, contact.id);
  expect(told()).toEqual([
    [oleg.id, undefined],
    [contact.id, undefined],
  ]);
  // Nor does anything tell her when they come and go.
  reader.close();
  service.clock.advance(10_000);
  expect(watcher.responses).toEqual([]);
  new TestReader(service, oleg);
  await service.as(oleg).user.addContact({ userId: idOf(anna.id) });
  expect(told()).toEqual([[oleg.id, true]]);
});

test("a guest of a call sees who is in it, and nobody else", async () => {
  const chat = await makeCommunity(service, anna, [oleg]);
  const { callId, id: chatId } = chat;
  await service.as(anna).call.updateCall({ callId, guestsAllowed: true });
  await service.as(anna).call.joinCall({ callId });
  const { invite } = await service.as(anna).invite.createCallLink({ chatId });
  const secret = invite?.kind.case === "callLink" ? invite.kind.value.secret : "";
  const { methods, tokens } = service.inside;
  const joining = localClients(methods, null).call.joinCallAsGuest({ secret, displayName: "Lena" });
  const caller = tokens.readToken(new TextDecoder().decode((await joining).guestSessionToken));
  if (!caller) throw new Error("the guest got no token");
  new TestReader(service, oleg);
  watcher = new TestReader(service, { id: caller.userId, sessionId: caller.sessionId });
  watch(anna.id, oleg.id);
  expect(told()).toEqual([
    [anna.id, true],
    [oleg.id, undefined],
  ]);
});

test("a database that can't be written costs nobody his connection, nor the service its life", () => {
  const { database } = service.engine;
  const errors = vi.spyOn(console, "error").mockReturnValue();
  watch(oleg.id);
  database.exec("PRAGMA query_only = ON");
  const reader = new TestReader(service, oleg);
  reader.close();
  service.clock.advance(10_000);
  database.exec("PRAGMA query_only = OFF");
  expect(told().map(([, online]) => online === true)).toEqual([false, true, false]);
  expect(errors).toHaveBeenCalled();
  errors.mockRestore();
});
