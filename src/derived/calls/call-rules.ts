import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { uuidToString } from "@/schema/ids";

/** In a channel only its owner begins calls. */
export const canStartCall = (chat: Chat, isOwner: boolean): boolean =>
  uuidToString(chat.callId) !== null && (chat.kind !== ChatKind.CHANNEL || isOwner);

/** A running call may be joined by everybody who sees the chat. */
export const canShowCallButton = (chat: Chat, isCallActive: boolean, isOwner: boolean): boolean =>
  canStartCall(chat, isOwner || isCallActive);
