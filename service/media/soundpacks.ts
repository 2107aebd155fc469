import { create } from "@bufbuild/protobuf";
import { type Chat, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import {
  type Sound,
  type Soundpack,
  SoundpackSchema,
  SoundSchema,
} from "@proto/ulmera/v1/domain/media_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { MediaService } from "@proto/ulmera/v1/rpc/media_pb";
import { tellOutsiders } from "../calls/outsiders";
import { rightsOf } from "../chats/access";
import { withTopics } from "../chats/membership";
import { idOf, idText } from "../core/ids";
import type { Call, Handlers } from "../core/methods";
import { invalid, notFound } from "../core/refusals";
import { nameOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { requireMe, saveUser } from "../people/peers";
import { requireFile } from "../records/file-refs";

const TITLE = 64;
const LABEL = 64;
const MOST_SOUNDS = 100;

/** Who plays the sounds of a pack: records that hold the bytes of its id. */
const usersWith = ({ tables }: Transaction, { value }: Uuid): User[] =>
  tables.users.where("instr(body, ?) > 0", value);
const chatsWith = ({ tables }: Transaction, { value }: Uuid): Chat[] =>
  tables.chats.where("instr(body, ?) > 0", value);

/** A pack that the caller has made, or that belongs to a chat whose sounds they manage. */
function requirePack({ tx, me }: Call, id: Uuid | undefined): Soundpack {
  const pack = tx.tables.soundpacks.get(idText(id));
  if (!pack?.id) throw notFound("soundpack");
  const isMine = tx.tables.soundpacks.first("id = ? AND owner = ?", idText(id), me) !== undefined;
  const manages = (chat: Chat) => rightsOf(tx, chat, me).has(ChatPermission.MANAGE_SOUNDS);
  if (!isMine && !chatsWith(tx, pack.id).some(manages)) throw notFound("soundpack");
  return pack;
}

function readSound(tx: Transaction, { fileId, accessToken, label }: Sound): Sound {
  const file = requireFile(tx, { fileId, accessToken });
  return create(SoundSchema, { fileId: file.id, accessToken, label: nameOf(label, LABEL) });
}

/** Devices learn of a pack with whoever plays it. */
function tellPlayers(tx: Transaction, id: Uuid, changed: { soundpackId: Uuid | undefined }): void {
  for (const user of usersWith(tx, id)) saveUser(tx, { ...user, ...changed });
  for (const before of chatsWith(tx, id)) {
    const chat = { ...before, ...changed };
    tx.tables.chats.put(chat);
    tx.toChat(idText(chat.id), { case: "updated", value: { chat } });
    for (const place of withTopics(tx, chat)) tellOutsiders(tx, place);
  }
}

export const soundpackMethods: Handlers<typeof MediaService> = {
  upsertSoundpack(call, request) {
    const { tx, me } = call;
    if (request.sounds.length > MOST_SOUNDS)
      throw invalid(`a pack has up to ${MOST_SOUNDS} sounds`);
    const isNew = !idText(request.soundpackId);
    const known = isNew
      ? create(SoundpackSchema, { id: idOf(tx.newId()) })
      : requirePack(call, request.soundpackId);
    const soundpack = {
      ...known,
      title: nameOf(request.title, TITLE),
      sounds: request.sounds.map((sound) => readSound(tx, sound)),
    };
    const packId = idText(soundpack.id);
    const sql = "SELECT owner FROM soundpacks WHERE id = ?";
    const owner = tx.database.one<{ owner: string }>(sql, packId)?.owner ?? me;
    tx.tables.soundpacks.put(soundpack, owner);
    if (soundpack.id && !isNew) tellPlayers(tx, soundpack.id, { soundpackId: soundpack.id });
    return { soundpack };
  },

  deleteSoundpack(call, { soundpackId }) {
    const { id } = requirePack(call, soundpackId);
    if (id) tellPlayers(call.tx, id, { soundpackId: undefined });
    call.tx.tables.soundpacks.delete(idText(id));
    return {};
  },

  setMySoundpack(call, { soundpackId }) {
    const { tx, me } = call;
    const id = idText(soundpackId);
    if (id && !tx.tables.soundpacks.first("id = ? AND owner = ?", id, me)) {
      throw notFound("soundpack");
    }
    saveUser(tx, { ...requireMe(tx, me), soundpackId: idOf(id) });
    return {};
  },
};
