import { useCallback, useEffect, useState } from "react";
import { useValue } from "@/lib/store/hooks";
import { consumeJump, jumpRequest } from "@/shell/navigation/jump-request";

const markedMs = 1600;

/**
 * Brings a comment into view, and marks it for a moment: one that another answers, or one that
 * somebody asks for by the key of the thread's list.
 */
export function useThreadJumps(key: string, isLoading: boolean) {
  const [jump, setJump] = useState<{ msgId: bigint | null; nonce: number }>({
    msgId: null,
    nonce: 0,
  });
  useEffect(() => {
    if (jump.msgId === null) return;
    const timer = setTimeout(() => setJump({ ...jump, msgId: null }), markedMs);
    return () => clearTimeout(timer);
  }, [jump]);
  const jumpTo = useCallback(
    (msgId: bigint) => setJump(({ nonce }) => ({ msgId, nonce: nonce + 1 })),
    [],
  );

  const request = useValue(jumpRequest);
  useEffect(() => {
    if (isLoading || request?.timelineId !== key) return;
    consumeJump(request.nonce);
    jumpTo(request.msgId);
  }, [request, key, isLoading, jumpTo]);
  return { activeMessageId: jump.msgId, jumpNonce: jump.nonce, onJumpToMessage: jumpTo };
}
