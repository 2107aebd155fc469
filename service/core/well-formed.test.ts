import { JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RpcClients } from "@/wire/rpc-clients";
import { makeCommunity, outcomeOf } from "../chats/test-tools";
import { Scene } from "../messages/test-scene";
import { startTestService, type TestService, type TestUser } from "../testing";

let service: TestService;
let anna: TestUser;
beforeAll(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna" });
});
afterAll(() => service.stop());

const cutOff = { value: new Uint8Array(5).fill(1) };
const noSuchValue: number = 99;

test("an id that was cut off clears no picture", async () => {
  const { user } = service.as(anna);
  const avatarFile = new Scene(service).file({ image: {} });
  await user.updateProfile({ avatarFile });
  expect(await outcomeOf(user.updateProfile({ avatarFile: { fileId: cutOff } }))).toBe(
    "validation",
  );
  expect((await user.updateProfile({})).me?.avatarFileId).toEqual(avatarFile.fileId);
});

type Ask = (clients: RpcClients, ids: object) => Promise<unknown>;
const refused: [string, Ask][] = [
  ["a join policy", ({ chat }, ids) => chat.updateChat({ ...ids, joinPolicy: noSuchValue })],
  [
    "one right of several",
    ({ chat }, ids) => chat.upsertRole({ ...ids, name: "Guide", permissions: [2, noSuchValue] }),
  ],
  ["the role's id", ({ chat }, ids) => chat.upsertRole({ ...ids, name: "Guide", roleId: cutOff })],
  [
    "a chosen target",
    ({ timeline }) =>
      timeline.sendMessage({ target: { to: { case: "userId", value: cutOff } }, text: {} }),
  ],
];
test.each(refused)("what the schema doesn't know is refused: %s", async (_, ask) => {
  const { id: chatId } = await makeCommunity(service, anna);
  expect(await outcomeOf(ask(service.as(anna), { chatId }))).toBe("validation");
  const state = await service.as(anna).sync.getChatState({ chatId });
  expect([state.roles, state.chat?.joinPolicy]).toEqual([[], JoinPolicy.OPEN]);
});
