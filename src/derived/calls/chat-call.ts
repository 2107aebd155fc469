import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { isUuid, uuidToString } from "@/schema/ids";
import { activeCallSessionStore, wasCallLeftBySelf } from "./call-session";

export type ChatCall = {
  readonly callId: string;
  readonly roster: readonly CallParticipant[];
  readonly isStage: boolean;
  /** This page takes part. */
  readonly isJoined: boolean;
};

const isSameCall = (a: ChatCall | null, b: ChatCall | null) =>
  a?.callId === b?.callId &&
  a?.roster === b?.roster &&
  a?.isStage === b?.isStage &&
  a?.isJoined === b?.isJoined;

/** The call that runs in a chat; null while nobody is in it. */
export function useChatCall({ callId: callUuid }: Chat): ChatCall | null {
  const { calls, callParticipants, selfId } = ulmera().stores;
  const runningCall = () => {
    const callId = uuidToString(callUuid);
    const call = callId === null ? undefined : calls.get(callId);
    const roster = callId === null ? undefined : callParticipants.get(callId);
    if (!call || !callId || !roster?.length) return null;
    const isJoined = activeCallSessionStore.get()?.callId === callId;
    // Left by the user as its last one, it is over: the service only has to say so.
    const isAlone = roster.every(({ userId }) => isUuid(userId, selfId.get()));
    if (!isJoined && isAlone && wasCallLeftBySelf(callId)) return null;
    return { callId, roster, isStage: call.isStage, isJoined };
  };
  return useDerived<ChatCall | null>(runningCall, [callUuid], isSameCall);
}
