/*
 * Runs changes of a chat's soundpack against a test client whose upload, pack and chat calls are
 * mocked. The mocks write into the client's tables, and the tests read the outcome back through
 * packOf, so they cover the queueing of changes as well as the lists that are saved.
 */
import { create } from "@bufbuild/protobuf";
import { type Sound, SoundpackSchema } from "@proto/ulmera/v1/domain/media_pb";
import { beforeEach, expect, test } from "vitest";
import { ulmera } from "@/client/current-client";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { packOf, relabelSound, removeSound, uploadSound } from "./soundpacks";

let client: TestClient;
let chatId: string;

beforeEach(() => {
  client = new TestClient();
  chatId = client.addChat();
  const { chats, soundpacks } = client.world.tables;
  client.media.upload.mockImplementation(async () => ({ id: uuidFromString(randomUuid()) }));
  client.media.upsertSoundpack.mockImplementation(async ({ packId, title, sounds }) => {
    // The delay makes the changes overlap. If they didn't wait for one another, each would build
    // on the list from before the others were saved.
    await new Promise((resolve) => setTimeout(resolve, 5));
    const id = packId ?? randomUuid();
    const stored = sounds.map(({ fileId, label }) => ({ fileId, label }));
    const pack = { id: uuidFromString(id), title, sounds: stored };
    soundpacks.setKey(id, create(SoundpackSchema, pack));
    return id;
  });
  client.chats.update.mockImplementation(async (id, { soundpackId }) => {
    const chat = chats.get(id);
    if (chat) chats.setKey(id, { ...chat, soundpackId: uuidFromString(soundpackId ?? "") });
  });
});

const sounds = (): readonly Sound[] => packOf(chatId).pack?.sounds ?? [];
const labels = () => sounds().map(({ label }) => label);
const add = (label: string) => uploadSound({ file: new File([], "a.mp3"), label, chatId });

test("the first sounds of a chat make one pack, and quick changes build on one another", async () => {
  await Promise.all(["Horn", "Drum", "Duck", "Bell"].map(add));
  expect(labels()).toEqual(["Horn", "Drum", "Duck", "Bell"]);
  // Four adds that each found no pack would have made four.
  expect(client.world.tables.soundpacks.size).toBe(1);

  const [horn, drum, duck] = sounds() as [Sound, Sound, Sound];
  // The second removal of the horn finds no place for it and leaves the list alone. The drum is
  // found by file and label, although it has moved from place 1 to 0.
  await Promise.all([
    removeSound(chatId, horn),
    removeSound(chatId, horn),
    relabelSound(chatId, duck, "Goose"),
    removeSound(chatId, drum),
  ]);
  expect(labels()).toEqual(["Goose", "Bell"]);
});

test("a pack that isn't loaded keeps its sounds, and a failure holds up nothing", async () => {
  await add("Horn");
  const { id, pack } = packOf(chatId);
  const { soundpacks } = ulmera().stores;
  // The chat still names the pack, but its sounds can't be read here.
  soundpacks.delKey(id ?? "");
  const refused = add("Drum");
  await expect(refused).rejects.toThrow("isn't loaded");
  if (id && pack) soundpacks.setKey(id, pack);
  await add("Duck");
  expect(labels()).toEqual(["Horn", "Duck"]);
});
