/*
 * Compares what the zones' patch methods put on the wire, as JSON, with the fields each patch
 * names. Every row runs one call on fresh zones, and the request that FakeRpc recorded is read
 * back without the id of the thing being patched. Fields left out must be missing there, while
 * cleared ones must show up with their empty value.
 */
import { create, type JsonObject } from "@bufbuild/protobuf";
import { MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { expect, test } from "vitest";
import { NIL_UUID, randomUuid, uuidFromString } from "@/schema/ids";
import { World } from "../world/world";
import { BotsZone } from "./bots-zone";
import { CallsZone } from "./calls-zone";
import { ChatsZone, MUTE_FOREVER } from "./chats-zone";
import { FakeRpc } from "./testing/fake-rpc";
import { UsersZone } from "./users-zone";

const [id, fileId] = [randomUuid(), randomUuid()];
/**
 * Protobuf's JSON form writes bytes as base64, so an expected id has to take the same shape.
 */
const sentId = (text: string) => ({
  value: Buffer.from(uuidFromString(text).value).toString("base64"),
});
/**
 * A cleared picture travels as the nil id, without an access token.
 */
const noFile = { fileId: sentId(NIL_UUID) };

function makeZones() {
  const { clients, calls } = new FakeRpc();
  const world = new World();
  // Stored up front because the chat patch names only the file's id, and the token has to come
  // from the World. The bytes 1, 2, 3 appear in the request as "AQID".
  const file = { id: uuidFromString(fileId), accessToken: Uint8Array.of(1, 2, 3) };
  world.storeFiles([create(MediaFileSchema, file)]);
  return {
    calls,
    chats: new ChatsZone(world, clients.chat, {} as never),
    users: new UsersZone(world, clients.user),
    bots: new BotsZone(world, clients.bot),
    room: new CallsZone(world, clients.call),
  };
}
type Zones = ReturnType<typeof makeZones>;

// Protobuf's JSON leaves out empty lists and false in plain fields, hence the bare `{}` for a
// content policy, but keeps them where presence is tracked, as with `handle` and `isClosed`. The
// empty mail list sits in a message of its own, so it still differs from an absent one. 64-bit
// numbers are written as strings, which keeps 9223372036854775807 exact.
test.each<[string, (zones: Zones) => Promise<unknown>, JsonObject]>([
  ["nothing of a chat", ({ chats }) => chats.update(id, {}), {}],
  [
    "empty values of a chat",
    ({ chats }) =>
      chats.update(id, {
        handle: "",
        isClosed: false,
        avatarFileId: null,
        soundpackId: null,
        contentPolicy: { forbidden: [], forbidForwardsOut: false },
      }),
    {
      handle: "",
      isClosed: false,
      avatarFile: noFile,
      soundpackId: sentId(NIL_UUID),
      contentPolicy: {},
    },
  ],
  [
    "a chat's picture and sounds",
    ({ chats }) => chats.update(id, { avatarFileId: fileId, soundpackId: id }),
    { avatarFile: { fileId: sentId(fileId), accessToken: "AQID" }, soundpackId: sentId(id) },
  ],
  ["a pin", ({ chats }) => chats.updateChatSettings(id, { pinned: false }), { pinned: false }],
  [
    "the end of a muting",
    ({ chats }) => chats.updateChatSettings(id, { mutedUntilMs: null }),
    { mutedUntilMs: "0" },
  ],
  [
    "a muting for good",
    ({ chats }) => chats.updateChatSettings(id, { mutedUntilMs: MUTE_FOREVER }),
    { mutedUntilMs: "9223372036854775807" },
  ],
  ["a nickname", ({ chats }) => chats.setNickname(id, "Captain"), { nickname: "Captain" }],
  ["no nickname", ({ chats }) => chats.setNickname(id, null), {}],
  [
    "a profile without text and picture",
    ({ users }) => users.updateProfile({ bio: "", avatarFileId: null }),
    { bio: "", avatarFile: noFile },
  ],
  [
    "a profile's name",
    ({ users }) => users.updateProfile({ displayName: "Ann" }),
    { displayName: "Ann" },
  ],
  [
    "no mails at all, and one audience",
    ({ users }) =>
      users.updateSettings({ notifyEmailKinds: [], privacyDm: PrivacyAudience.NOBODY }),
    { notifyEmailKinds: {}, privacyDm: "PRIVACY_AUDIENCE_NOBODY" },
  ],
  [
    "a bot without a picture",
    ({ bots }) => bots.update({ botUserId: id, avatarFileId: null }),
    { avatarFile: noFile },
  ],
  [
    "guests out of a call",
    ({ room }) => room.updateCall(id, { guestsAllowed: false }),
    { guestsAllowed: false },
  ],
])("a patch sends what it names, and tells cleared from absent: %s", async (_, patch, expected) => {
  const zones = makeZones();
  await patch(zones);
  // Takes the fields of the first recorded call; its name isn't compared.
  const [[, fields]] = zones.calls as [[string, JsonObject]];
  // Whichever of these ids a request has only says what is patched, so the rows needn't repeat it.
  const { chatId, botUserId, callId, ...sent } = fields;
  expect(sent).toEqual(expected);
});
