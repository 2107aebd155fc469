import type { MessageInitShape } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { Sound, Soundpack, SoundSchema } from "@proto/ulmera/v1/domain/media_pb";
import { type UlmeraClient, ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { OneByOne } from "@/lib/one-by-one";
import { uuidToString } from "@/schema/ids";

/** Whose pack it is: that of a chat, by its id, or the user's own. */
export type PackOwner = string | null;

type SoundInput = MessageInitShape<typeof SoundSchema> & Pick<Sound, "label">;

export type OwnedPack = {
  readonly id: string | null;
  /** Missing while there is no pack, or it isn't loaded. */
  readonly pack: Soundpack | undefined;
};

/** To be read where stores are observed, or at the moment. */
export function packOf(owner: PackOwner, client: UlmeraClient = ulmera()): OwnedPack {
  const { chats, users, selfId } = client.stores;
  return packNamedBy(owner === null ? users.get(selfId.get() ?? "") : chats.get(owner), client);
}

/** Whoever came into a call by a link has no chat whose sounds these are: the call names them. */
export const packOfCall = (callId: string, client: UlmeraClient): OwnedPack =>
  packNamedBy(client.stores.calls.get(callId), client);

function packNamedBy(row: Pick<Chat, "soundpackId"> | undefined, { stores }: UlmeraClient) {
  const id = uuidToString(row?.soundpackId);
  return { id, pack: stores.soundpacks.get(id ?? "") };
}

type Save = {
  /** Null makes a new pack, which its owner then plays. */
  packId: string | null;
  title?: string | undefined;
  sounds: readonly SoundInput[];
  chatId: PackOwner;
};

export async function saveSoundpack({ packId, title, sounds, chatId }: Save): Promise<string> {
  const { media, chats } = ulmera();
  const id = await media.upsertSoundpack({
    packId,
    title: title || translate("ulmera.settings.packs.defaultPackTitle"),
    // A sound that the service has stored names its file.
    sounds: sounds as readonly Sound[],
  });
  if (packId !== null) return id;
  if (chatId === null) await media.setMySoundpack(id);
  else await chats.update(chatId, { soundpackId: id });
  return id;
}

/** Of each owner. */
const saves = new OneByOne();

/**
 * Saves go out whole, so each change of a pack waits for the one before and then builds on what that
 * has left. A change that gives the same list saves nothing.
 */
export function changeSoundpack(
  chatId: PackOwner,
  change: (sounds: readonly Sound[]) => readonly SoundInput[],
): Promise<void> {
  const client = ulmera();
  const key = chatId ?? `${client.stores.selfId.get()}`;
  return saves.run(async () => {
    if (ulmera() !== client) throw new Error("soundboard: somebody else is signed in");
    const { id: packId, pack } = packOf(chatId, client);
    // Saved as it looks here, it would lose its sounds.
    if (packId !== null && !pack) throw new Error("soundboard: the pack isn't loaded");
    const before = pack?.sounds ?? [];
    const sounds = change(before);
    if (sounds !== before) await saveSoundpack({ packId, title: pack?.title, sounds, chatId });
  }, key);
}

type Upload = { file: File; label: string; chatId: PackOwner };

/** Adds a sound at the end of a pack. */
export async function uploadSound({ file, label, chatId }: Upload): Promise<void> {
  const { id: fileId } = await ulmera().media.upload({
    blob: file,
    mime: file.type || "audio/mpeg",
    fileName: file.name,
    audio: { durationSeconds: 0, isVoice: false },
  });
  if (!fileId) throw new Error("soundboard: upload echo without file id");
  await changeSoundpack(chatId, (sounds) => [...sounds, { fileId, label }]);
}

/** Where a sound stands by now: others may have gone before it. */
const placeOf = (sounds: readonly Sound[], { fileId, label }: Sound): number =>
  sounds.findIndex(
    (sound) => uuidToString(sound.fileId) === uuidToString(fileId) && sound.label === label,
  );

export const removeSound = (chatId: PackOwner, sound: Sound): Promise<void> =>
  changeSoundpack(chatId, (sounds) => {
    const place = placeOf(sounds, sound);
    return place < 0 ? sounds : sounds.toSpliced(place, 1);
  });

export const relabelSound = (chatId: PackOwner, sound: Sound, label: string): Promise<void> =>
  changeSoundpack(chatId, (sounds) => {
    const place = placeOf(sounds, sound);
    return place < 0 || label === sound.label ? sounds : sounds.with(place, { ...sound, label });
  });
