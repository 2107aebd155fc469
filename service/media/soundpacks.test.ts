import { ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { afterAll, beforeAll, expect, test } from "vitest";
import { makeCommunity, outcomeOf } from "../chats/test-tools";
import { idOf, idText } from "../core/ids";
import { type Scene, startScene } from "../messages/test-scene";
import type { TestService, TestUser } from "../testing";

let service: TestService;
let scene: Scene;
let anna: TestUser;
let oleg: TestUser;
beforeAll(async () => {
  ({ service, scene, anna, oleg } = await startScene());
});
afterAll(() => service.stop());

test("a personal pack is its maker's, and a chat's pack belongs to those who manage its sounds", async () => {
  const gong = { ...scene.file({ fileName: "gong.mp3" }), label: "🔔 Gong" };
  const sounds = [{ fileId: gong.fileId, accessToken: gong.accessToken, label: gong.label }];
  const upsert = (user: TestUser, fields: object) =>
    service.as(user).media.upsertSoundpack({ title: "Bells", sounds, ...fields });
  const soundpackId = (await upsert(anna, {})).soundpack?.id;
  await service.as(anna).media.setMySoundpack({ soundpackId });
  const { bundle, me } = await service.as(anna).sync.getUserState({});
  expect(me?.soundpackId).toEqual(soundpackId);
  expect(bundle).toMatchObject({ soundpacks: [{ sounds: [{ label: "🔔 Gong" }] }] });
  expect(bundle?.files.map(({ id }) => idText(id))).toContain(idText(gong.fileId));
  expect(await outcomeOf(upsert(oleg, { soundpackId }))).toBe("notFound");
  expect(await outcomeOf(service.as(oleg).media.setMySoundpack({ soundpackId }))).toBe("notFound");
  const stolen = [{ ...sounds[0], accessToken: new Uint8Array(32) }];
  expect(await outcomeOf(upsert(oleg, { sounds: stolen }))).toBe("validation");

  const chatId = (await makeCommunity(service, anna, [oleg])).id;
  await service.as(anna).chat.updateChat({ chatId, soundpackId });
  const permissions = [ChatPermission.MANAGE_SOUNDS];
  const { role } = await service.as(anna).chat.upsertRole({ chatId, name: "DJ", permissions });
  const roleIds = role?.id ? [role.id] : [];
  await service.as(anna).chat.assignRoles({ chatId, userId: idOf(oleg.id), roleIds });
  expect((await upsert(oleg, { soundpackId, sounds: [] })).soundpack?.sounds).toEqual([]);
  await service.as(oleg).media.deleteSoundpack({ soundpackId });
  expect((await service.as(oleg).sync.getChatState({ chatId })).chat?.soundpackId).toBeUndefined();
});

test("a forum's sounds are played in the calls of its topics", async () => {
  const { fileId, accessToken } = scene.file({ fileName: "gong.mp3" });
  const { media, chat, call } = service.as(anna);
  const sounds = [{ fileId, accessToken, label: "Gong" }];
  const { soundpack } = await media.upsertSoundpack({ title: "Bells", sounds });
  const { id: forumId } = await makeCommunity(service, anna, [], { kind: ChatKind.FORUM });
  await chat.updateChat({ chatId: forumId, soundpackId: soundpack?.id });
  const callId = (await chat.createTopic({ forumId, title: "Songs" })).topic?.callId;
  await call.joinCall({ callId });
  const play = call.playSound({ callId, soundpackId: soundpack?.id, fileId });
  expect(await outcomeOf(play)).toBe("done");
});
