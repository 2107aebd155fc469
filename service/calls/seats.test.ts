import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { hourMs } from "@/lib/durations";
import { makeCommunity } from "../chats/test-tools";
import { idOf, idText } from "../core/ids";
import { localClients } from "../core/local-clients";
import { startTestService, type TestService, type TestUser } from "../testing";
import { TestPage } from "./media/test-page";
import type { Pass } from "./media-rooms";

/* People who change devices during a call. */

let service: TestService;
let anna: TestUser;
let oleg: TestUser;
let chat: Awaited<ReturnType<typeof makeCommunity>>;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());
beforeEach(async () => {
  anna = await service.createUser({ name: "Anna" });
  oleg = await service.createUser({ name: "Oleg" });
  chat = await makeCommunity(service, oleg, [anna]);
  await service.as(oleg).call.joinCall({ callId: chat.callId });
});

const isListed = async () =>
  (await service.as(oleg).sync.getChatState({ chatId: chat.id })).callParticipants.some(
    ({ userId }) => idText(userId) === anna.id,
  );

/** One of Anna's devices, with a session and a page of its own. */
class Device {
  readonly #user: Pick<TestUser, "id" | "sessionId">;
  #pass: Pass | undefined;
  page: TestPage | undefined;

  /** Another tab of a device shares its session. */
  constructor(device?: Device) {
    this.#user = device ? device.#user : { id: anna.id, ...service.identity.createSession(anna) };
  }

  async asks(): Promise<void> {
    this.#pass = await service.as(this.#user).call.joinCall({ callId: chat.callId });
  }

  async joins(): Promise<void> {
    await this.asks();
    await this.returns();
  }

  breaks(): void {
    this.page?.close();
  }

  async returns(): Promise<void> {
    this.page = await TestPage.open(this.#pass as Pass);
  }

  /** What a page asks that was loaded anew. */
  async isElsewhere(): Promise<boolean> {
    const { call } = service.as(this.#user);
    return call.updateSelf({ callId: chat.callId }).then(
      () => false,
      (error) => error.scope === "call",
    );
  }

  async leaves(): Promise<void> {
    await service.as(this.#user).call.leaveCall({ callId: chat.callId });
    this.page?.close();
  }
}

test.each([
  ["laptop joins, phone joins", "phone"],
  ["laptop joins, phone joins, laptop leaves", "phone"],
  ["laptop joins, phone joins, laptop joins, phone leaves", "laptop"],
  ["laptop joins, phone joins, phone leaves", ""],
  ["laptop joins, phone asks, phone leaves, laptop breaks, laptop returns", "laptop"],
  ["laptop joins, phone asks, laptop breaks, laptop returns", "laptop"],
  ["laptop joins, tab asks, tab leaves, laptop breaks, laptop returns", "laptop"],
  ["laptop joins, phone asks, laptop leaves, phone returns", "phone"],
  ["laptop joins, laptop breaks, laptop returns", "laptop"],
  ["laptop joins, laptop breaks, phone joins, laptop returns", "phone"],
  ["laptop joins, laptop breaks, phone joins, laptop returns, laptop leaves", "phone"],
  ["laptop joins, laptop breaks, phone joins, phone leaves, laptop returns", ""],
  ["laptop joins, laptop breaks, phone joins, phone breaks, laptop joins, phone returns", "laptop"],
])("the call stays where somebody came last: %s", async (steps, where) => {
  const laptop = new Device();
  const devices = { laptop, tab: new Device(laptop), phone: new Device() };
  for (const step of steps.split(", ")) {
    const [device, does] = step.split(" ") as [keyof typeof devices, "joins" | "breaks"];
    await devices[device][does]();
  }
  const inCall = () =>
    Object.entries(devices).flatMap(([name, { page }]) => (page?.isIn ? name : []));
  await expect.poll(inCall).toEqual(where ? [where] : []);
  expect(await isListed()).toBe(where !== "");
  for (const { page } of Object.values(devices)) {
    expect([undefined, "DUPLICATE_IDENTITY"]).toContain(page?.reason);
    page?.close();
  }
});

test("a page that comes back to a service that began anew hears that its person is elsewhere", async () => {
  const [laptop, phone] = [new Device(), new Device()];
  await laptop.joins();
  await phone.joins();
  await service.restart();
  await phone.returns();
  await laptop.returns();
  await expect.poll(() => laptop.page?.reason).toBe("DUPLICATE_IDENTITY");
  expect(phone.page?.isIn).toBe(true);
  phone.breaks();
});

test("a page that was loaded anew can find out that its person has gone on elsewhere", async () => {
  const [laptop, phone] = [new Device(), new Device()];
  await laptop.joins();
  expect(await laptop.isElsewhere()).toBe(false);
  await phone.joins();
  expect([await laptop.isElsewhere(), await phone.isElsewhere()]).toEqual([true, false]);
  await phone.leaves();
  expect(await laptop.isElsewhere()).toBe(false);
});

test("a join has its full time, whatever became of the one before", async () => {
  const join = () => service.as(anna).call.joinCall({ callId: chat.callId });
  const pass = (seconds: number) => {
    for (let gone = 0; gone < seconds; gone += 5) service.clock.advance(5000);
  };
  await join();
  pass(5);
  await service.as(anna).call.leaveCall({ callId: chat.callId });
  pass(20);
  await join();
  pass(10);
  expect(await isListed()).toBe(true);
  pass(10);
  expect(await isListed()).toBe(false);
});

test("a guest's page may ask twice, and nothing of a call outlives its chat and its guests", async () => {
  const { callId, id: chatId } = chat;
  await service.as(oleg).call.updateCall({ callId, guestsAllowed: true });
  const { invite } = await service.as(oleg).invite.createCallLink({ chatId });
  const secret = invite?.kind.case === "callLink" ? invite.kind.value.secret : "";
  const { methods, tokens } = service.inside;
  const knock = (token?: Uint8Array) => {
    const caller = token ? tokens.readToken(new TextDecoder().decode(token)) : null;
    const { call } = localClients(methods, caller, service.url.slice(0, -1));
    return call.joinCallAsGuest({ secret, displayName: "Lena" });
  };
  const first = await knock();
  await knock(first.guestSessionToken);
  const page = await TestPage.open(first);
  expect(page.isIn).toBe(true);

  const { database } = service.engine;
  const rows = (column: string, id: string) =>
    database
      .all<{ name: string }>(
        `SELECT tables.name FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns
          WHERE tables.type = 'table' AND columns.name = ?`,
        column,
      )
      .filter(({ name }) => database.one(`SELECT 1 FROM ${name} WHERE ${column} = ?`, id))
      .map(({ name }) => name);
  const guestId = idText(first.me?.userId);
  expect(rows("user", guestId)).toContain("guests");
  service.clock.advance(25 * hourMs);
  expect(rows("user", guestId)).toEqual([]);
  await expect.poll(() => page.isIn).toBe(false);

  await service.as(anna).call.joinCall({ callId });
  await service.as(oleg).call.manageParticipant({ callId, userId: idOf(anna.id), grants: [] });
  expect(rows("call", idText(callId))).toContain("call_seats");
  await service.as(oleg).chat.deleteChat({ chatId });
  expect(rows("call", idText(callId))).toEqual([]);
});
