import { useEffect, useState } from "react";

const markedMs = 1600;

/** Brings the answered message into view, and marks it for a moment. All of a thread is there. */
export function useJumpToQuoted() {
  const [jump, setJump] = useState<{ msgId: bigint | null; nonce: number }>({
    msgId: null,
    nonce: 0,
  });
  useEffect(() => {
    if (jump.msgId === null) return;
    const timer = setTimeout(() => setJump({ ...jump, msgId: null }), markedMs);
    return () => clearTimeout(timer);
  }, [jump]);
  return {
    activeMessageId: jump.msgId,
    jumpNonce: jump.nonce,
    onJumpToMessage: (msgId: bigint) => setJump({ msgId, nonce: jump.nonce + 1 }),
  };
}
