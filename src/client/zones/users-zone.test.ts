/*
 * Runs the users zone against a service started for the test. One user sets up a picture and a
 * group chat with a handle, and another looks them up, which shows what each lookup leaves in the
 * world's tables.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { expect, test } from "vitest";
import { uuidToString } from "@/schema/ids";
import { startTestService } from "../../../service/testing";
import { World } from "../world/world";
import { MediaZone } from "./media-zone";
import { UsersZone } from "./users-zone";

test("people that are found have their pictures, and a chat's handle doesn't join the chat", async () => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  const oleg = await service.createUser({ name: "Oleg", handle: "oleg" });
  const own = new World();
  const { media, user, chat } = service.as(anna);
  const picture = { blob: new Blob(["not really"]), mime: "image/png", fileName: "me.png" };
  // The upload comes first, because the profile refers to the picture by its file id.
  const avatarFileId = uuidToString((await new MediaZone(own, media).upload(picture)).id) as string;
  await new UsersZone(own, user).updateProfile({ avatarFileId });
  await chat.createChat({ kind: ChatKind.GROUP, title: "Hikes", handle: "hikes" });
  expect(uuidToString(own.tables.users.get(anna.id)?.avatarFileId)).toBe(avatarFileId);

  for (const find of [
    (users: UsersZone) => users.search("ann"),
    (users: UsersZone) => users.getUsers([anna.id]),
    (users: UsersZone) => users.resolveHandle("anna"),
  ]) {
    // Each way of finding gets an empty world, so none can pass on what an earlier one stored.
    const world = new World();
    await find(new UsersZone(world, service.as(oleg).user));
    expect([...world.tables.users.keys()]).toEqual([anna.id]);
    // The file itself has to arrive with its access token, not just its id on the user.
    expect(world.tables.files.get(avatarFileId)?.accessToken).toHaveLength(32);
  }

  const world = new World();
  const users = new UsersZone(world, service.as(oleg).user);
  expect((await users.resolveHandle("hikes")).owner.case).toBe("chat");
  // The answer names the chat as owner, yet nothing is added to the chats table.
  expect(world.tables.chats.size).toBe(0);
  const { OCCUPIED, AVAILABLE } = HandleAvailability;
  expect(await users.checkHandle("anna")).toEqual({ verdict: OCCUPIED, untilMs: null });
  expect(await users.checkHandle("hiking", null, true)).toEqual({
    verdict: AVAILABLE,
    untilMs: null,
  });
  await service.stop();
});
