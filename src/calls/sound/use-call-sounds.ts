/*
 * Gathers the sounds that the user can play in a call and hands a chosen one to the service.
 * readSounds takes them from the client's stores: the pack of the chat, or the one the call names
 * when there is no chat, and then the user's own. The hook adds what the user is permitted to do.
 */
import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import type { Soundpack } from "@proto/ulmera/v1/domain/media_pb";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { hasCallGrant, useCallModeration } from "@/derived/calls/moderation";
import { communityIdOf } from "@/derived/chats/permissions";
import { useDerived, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import type { soundboardSlot } from "@/shell/slots/calls";
import type { SlotProps } from "@/shell/slots/slot";
import type { CallSound } from "./sound-effects";
import { type OwnedPack, packOf, packOfCall } from "./soundpacks";

type Call = SlotProps<typeof soundboardSlot>;

type CallSounds = {
  /** Of the chat first, then the user's own where the call allows them. */
  readonly sounds: readonly CallSound[];
  readonly loading: boolean;
  readonly canSend: boolean;
  readonly canAddPersonal: boolean;
  /** Tells the service. */
  readonly play: (sound: CallSound) => void;
};

/**
 * An entry without a pack id or a file id is left out, since play has to send both.
 */
const soundsIn = (
  packId: string | null,
  pack: Soundpack | undefined,
  source: CallSound["source"],
): CallSound[] =>
  (pack?.sounds ?? []).flatMap(({ fileId, label }) => {
    const file = uuidToString(fileId);
    return packId && file ? { packId, fileId: file, label, source } : [];
  });

/**
 * An id without its pack is still to come. A null id means that there is no pack, so noPack never
 * counts as loading.
 */
const isMissing = ({ id, pack }: OwnedPack) => id !== null && !pack;
const noPack: OwnedPack = { id: null, pack: undefined };

function readSounds(client: UlmeraClient | null, { callId, chatId }: Call) {
  if (!client) return { sounds: [], loading: false, areOwnAllowed: false };
  // A topic plays the sounds of its forum.
  const ownerId = communityIdOf(client.stores.chats.get(chatId ?? "")) ?? chatId;
  // A missing chat must not reach packOf as null, which would mean the user's own pack.
  const ofChat = ownerId ? packOf(ownerId, client) : packOfCall(callId ?? "", client);
  const areOwnAllowed = client.stores.calls.get(callId ?? "")?.allowPersonalSounds ?? false;
  const own = areOwnAllowed ? packOf(null, client) : noPack;
  return {
    sounds: [
      ...soundsIn(ofChat.id, ofChat.pack, "chat"),
      ...soundsIn(own.id, own.pack, "personal"),
    ],
    loading: isMissing(ofChat) || isMissing(own),
    areOwnAllowed,
  };
}

/** What the user can play in a call. */
export function useCallSounds(call: Call): CallSounds {
  const { callId, chatId } = call;
  const client = useValue(clientAtom);
  // The ids are listed instead of the call object, which may be a new one at each render.
  const { sounds, loading, areOwnAllowed } = useDerived(
    () => readSounds(client, call),
    [client, callId, chatId],
  );
  const canSend = hasCallGrant(useCallModeration(callId, chatId).me, CallGrant.USE_SOUNDS);
  // Without a client, a call or the grant nothing is sent, and a refusal by the service passes
  // silently.
  const play = ({ packId, fileId }: CallSound) => {
    // The room plays it by itself.
    if (client && callId && canSend) client.calls.playSound(callId, packId, fileId).catch(() => {});
  };
  const canAddPersonal = client !== null && !client.guestMode && areOwnAllowed;
  return { sounds, loading, canSend, canAddPersonal, play };
}
