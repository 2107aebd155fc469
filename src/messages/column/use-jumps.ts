import { useCallback, useEffect, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useValue } from "@/lib/store/hooks";
import { consumeJump, jumpRequest } from "@/shell/navigation/jump-request";
import { whenOpened } from "./opening";

export const HIGHLIGHT_CLEAR_MS = 1600;

type Jump = { readonly msgId: bigint; readonly nonce: number };

type Options = {
  timelineId: string;
  /** Requests that name no timeline mean this one. */
  isMainTimeline: boolean;
  loadAround: (msgId: bigint) => Promise<boolean>;
};

/** The message that the list goes to and marks for a moment. */
export type Jumps = {
  readonly jump: Jump | null;
  readonly jumpTo: (msgId: bigint) => Promise<void>;
};

export function useJumps({ timelineId, isMainTimeline, loadAround }: Options): Jumps {
  const [jump, setJump] = useState<Jump | null>(null);
  const last = useRef(0);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const jumpTo = useCallback(
    async (msgId: bigint) => {
      const nonce = ++last.current;
      clearTimeout(timer.current);
      // Known before it is loaded, so that the list opens the new part of the history there.
      setJump({ msgId, nonce });
      const show = async () => isShown(timelineId, msgId) || (await loadAround(msgId));
      await show();
      // A chat that is just being opened may still go to another place by itself.
      await whenOpened(timelineId);
      if (last.current !== nonce) return;
      const isThere = await show();
      if (last.current !== nonce) return;
      if (!isThere) setJump(null);
      else timer.current = setTimeout(() => setJump(null), HIGHLIGHT_CLEAR_MS);
    },
    [timelineId, loadAround],
  );

  const request = useValue(jumpRequest);
  useEffect(() => {
    if (!request) return;
    const isMeant = request.timelineId ? request.timelineId === timelineId : isMainTimeline;
    if (!isMeant) return;
    consumeJump(request.nonce);
    void jumpTo(request.msgId);
  }, [request, timelineId, isMainTimeline, jumpTo]);
  return { jump, jumpTo };
}

/** In the part of the history that is on screen. Others may hold it without showing it. */
function isShown(timelineId: string, msgId: bigint): boolean {
  const messages = ulmera().stores.windows.get(timelineId)?.messages ?? [];
  const [first, newest] = [messages[0], messages.at(-1)];
  return !!first && !!newest && first.msgId <= msgId && msgId <= newest.msgId;
}
