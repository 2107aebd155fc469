import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createIamClient } from "@/identity/iam-client";
import { dayMs } from "@/lib/durations";
import { eventsDuring, makeCommunity } from "../chats/test-tools";
import { idOf, idText } from "../core/ids";
import { startTestService, type TestService } from "../testing";

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

/** A browser in which somebody signs in with their password. */
async function signIn({ email, password }: { email: string; password: string }) {
  const client = createIamClient({
    baseUrl: service.url.slice(0, -1),
    clientId: "test",
    persistSession: false,
    multiTab: false,
    autoRefresh: false,
  });
  const { error } = await client.flow.start({
    kind: "signin",
    method: "password",
    email,
    password,
  });
  if (error) throw error;
  return client;
}

test("a new password needs the old one and can end the other sessions", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const { auth, account } = await signIn(anna);
  const change = (currentPassword: string, newPassword: string) =>
    auth.updatePassword({ currentPassword, newPassword, revokeOtherSessions: true });
  expect((await change("guess", "long enough")).error?.code).toBe("invalid_password");
  expect((await change(anna.password, "short")).error?.code).toBe("weak_password");
  expect((await change(anna.password, "long enough")).error).toBeNull();
  expect((await account.listSessions()).data).toMatchObject({ data: [{ current: true }] });
  await signIn({ ...anna, password: "long enough" });
});

test("a new address is proven by a code, and the old one hears of it", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const taken = await service.createUser({ name: "Oleg" });
  const { account } = await signIn(anna);
  const start = async (email: string) =>
    (await account.changeEmailStart({ email })) as {
      data: { challenge_id: string };
      error: unknown;
    };
  expect((await start(taken.email)).error).toMatchObject({ code: "email_taken" });
  const { data } = await start("anna.new@ulmera.test");
  const [mail] = service.identity.mailbox("anna.new@ulmera.test");
  const verify = (code = "") => account.changeEmailVerify({ challengeId: data.challenge_id, code });
  expect((await verify("wrong")).error?.code).toBe("invalid_code");
  expect((await verify(mail?.code)).data).toMatchObject({
    user: { email: "anna.new@ulmera.test" },
  });
  expect(service.identity.mailbox(anna.email)).toHaveLength(1);
  await signIn({ ...anna, email: "anna.new@ulmera.test" });
});

test("devices are known by their token; unfamiliar ones and guessed passwords are reported", async () => {
  const anna = await service.createUser({ name: "Anna" });
  const first = await signIn(anna);
  await first.security.registerDevice("Laptop");
  const incidents = async () => {
    const { data } = await first.security.listIncidents();
    return (data as { data: { reasons: string[] }[] }).data.flatMap(({ reasons }) => reasons);
  };
  expect(await incidents()).toEqual([]);
  const second = await signIn(anna);
  for (let tries = 0; tries < 5; tries++) {
    await expect(signIn({ ...anna, password: "guess" })).rejects.toThrow();
  }
  expect(await incidents()).toEqual([
    "Несколько неверных паролей подряд",
    "Вход с незнакомого устройства",
  ]);

  await second.security.registerDevice("Phone");
  const { data } = await second.security.listDevices();
  const devices = (data as { data: { id: string; name: string; current: boolean }[] }).data;
  expect(devices.map(({ name, current }) => [name, current])).toEqual([
    ["Phone", true],
    ["Laptop", false],
  ]);
  const phone = devices[0]?.id ?? "";
  const { data: ended } = await first.security.updateDevice(phone, { action: "revoke" });
  expect(ended).toMatchObject({ session_ids: [expect.any(String)], current: false });
  expect((await second.account.getProfile()).error?.status).toBe(401);
});

test("an account goes after a week in which its owner can change his mind", async () => {
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  const { account } = await signIn(anna);
  const password = anna.password;
  expect((await account.deletion.get()).data).toMatchObject({ status: "none", grace_days: 7 });
  const unproven = await account.deletion.request({});
  expect(unproven.error).toMatchObject({ code: "step_up_required", status: 403 });
  const proofToken = String(unproven.error?.details?.security_flow_token);
  service.identity.approveStepUp(proofToken);
  const proven = await account.deletion.request({ proofToken });
  expect(proven.data).toMatchObject({ status: "pending" });
  expect((await account.deletion.cancel({ password })).data).toMatchObject({ status: "cancelled" });
  const week = 7 * dayMs;
  service.clock.advance(week);
  const record = () => service.engine.tables.users.get(anna.id);
  expect(record()).toMatchObject({ handle: "anna", deleted: false });

  const again = await signIn(anna);
  await again.account.deletion.request({ password });
  service.clock.advance(week);
  expect(record()).toMatchObject({ displayName: "", handle: "", deleted: true });
  expect((await again.account.getProfile()).error?.status).toBe(401);
  await expect(signIn(anna)).rejects.toThrow();
});

test("whoever goes for good leaves their chats, which get a new owner or go with them", async () => {
  const [anna, elder, manager] = [
    await service.createUser({ name: "Anna" }),
    await service.createUser({ name: "Elder" }),
    await service.createUser({ name: "Manager" }),
  ];
  const { chats, participants } = service.engine.tables;
  const password = anna.password;
  await (await signIn(anna)).account.deletion.request({ password });
  // Nobody kept her from these: they were made, or given to her, while she waited.
  const given = await makeCommunity(service, elder, [anna]);
  const toUserId = idOf(anna.id);
  await service.as(elder).chat.transferOwnership({ chatId: given.id, toUserId });
  const managed = await makeCommunity(service, anna, [elder, manager]);
  const chatId = managed.id;
  const { role } = await service
    .as(anna)
    .chat.upsertRole({ chatId, name: "Keeper", permissions: [ChatPermission.MANAGE_CHAT] });
  const roleIds = role?.id ? [role.id] : [];
  await service.as(anna).chat.assignRoles({ chatId, userId: idOf(manager.id), roleIds });
  const lonely = await makeCommunity(service, anna);
  const { bot } = await service.as(anna).bot.createBot({ handle: "left_bot", displayName: "Bot" });
  await service.as(anna).bot.addBotToChat({ botUserId: bot?.user?.id, chatId: lonely.id });
  await service.as(anna).bot.addBotToChat({ botUserId: bot?.user?.id, chatId });

  const heard = await eventsDuring(service, elder, async () => service.clock.advance(7 * dayMs));
  const ownerOf = (chat: typeof given) => idText(chats.get(idText(chat.id))?.ownerUserId);
  expect([given, managed, lonely].map(ownerOf)).toEqual([elder.id, manager.id, ""]);
  expect(chats.has(idText(lonely.id))).toBe(false);
  const gone = [anna.id, idText(bot?.user?.id)];
  for (const id of gone) expect(participants.where("user = ?", id)).toEqual([]);
  // Who shares a chat with them sees no old name.
  const nameless = heard.flatMap((event) => (event.case === "peerUpdated" ? event.value.user : []));
  const deleted = nameless.filter((user) => user?.deleted).map((user) => idText(user?.id));
  expect(deleted.toSorted()).toEqual(gone.toSorted());
});
