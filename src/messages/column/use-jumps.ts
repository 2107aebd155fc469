import { useCallback, useEffect, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { loadedMessage } from "@/client/world/timeline-window";
import { useValue } from "@/lib/store/hooks";
import { consumeJump, jumpRequest, requestJump } from "@/shell/navigation/jump-request";
import { openThreadPanel } from "@/shell/navigation/right-panel";
import { listKey } from "@/shell/navigation/scroll-positions";
import type { ChatRef } from "@/text/chat-names";
import { whenOpened } from "./opening";

export const HIGHLIGHT_CLEAR_MS = 1600;

type Jump = { readonly msgId: bigint; readonly nonce: number };

type Options = ChatRef & {
  /** Requests that name no timeline mean this one. */
  isMainTimeline: boolean;
  loadAround: (msgId: bigint) => Promise<boolean>;
};

/** The message that the list goes to and marks for a moment. */
export type Jumps = {
  readonly jump: Jump | null;
  readonly jumpTo: (msgId: bigint) => Promise<void>;
};

export function useJumps({ chatId, timelineId, isMainTimeline, loadAround }: Options): Jumps {
  const [jump, setJump] = useState<Jump | null>(null);
  const last = useRef(0);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      // What is still being loaded belongs to a chat that is no longer open.
      last.current++;
    },
    [],
  );

  const jumpTo = useCallback(
    async function go(msgId: bigint): Promise<void> {
      const rootMsgId = isMainTimeline ? threadRootOf(timelineId, msgId) : undefined;
      if (rootMsgId !== undefined) {
        // Comments stand in their thread, beside the message that they belong to.
        openThreadPanel(chatId, rootMsgId);
        requestJump(msgId, listKey({ timelineId, threadRootMsgId: rootMsgId }));
        return go(rootMsgId);
      }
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
      if (isMainTimeline && threadRootOf(timelineId, msgId) !== undefined) return go(msgId);
      if (!isThere) setJump(null);
      else timer.current = setTimeout(() => setJump(null), HIGHLIGHT_CLEAR_MS);
    },
    [chatId, timelineId, isMainTimeline, loadAround],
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

/** The message that a comment belongs to, as far as the comment is loaded. */
function threadRootOf(timelineId: string, msgId: bigint): bigint | undefined {
  const window = ulmera().stores.windows.get(timelineId);
  return window && loadedMessage(window, msgId)?.threadRootMsgId;
}

/** In the part of the history that is on screen. Others may hold it without showing it. */
function isShown(timelineId: string, msgId: bigint): boolean {
  const messages = ulmera().stores.windows.get(timelineId)?.messages ?? [];
  const [first, newest] = [messages[0], messages.at(-1)];
  return !!first && !!newest && first.msgId <= msgId && msgId <= newest.msgId;
}
