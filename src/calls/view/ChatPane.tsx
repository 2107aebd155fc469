import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { AnimatePresence, motion } from "motion/react";
import { useRef, useState } from "react";
import { ulmeraOrNull } from "@/client/current-client";
import { clamp } from "@/lib/clamp";
import { PersistedValue } from "@/lib/store/persisted-value";
import { useEscape } from "@/ui/history/escape";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { ResizeEdge } from "@/ui/ResizeEdge";
import { CallChatPanel } from "./CallChatPanel";

const CALL_CHAT_WIDTH = { min: 300, max: 640, usual: 384 };

const clampWidth = (px: number) => clamp(px, CALL_CHAT_WIDTH.min, CALL_CHAT_WIDTH.max);

/** How wide the chat beside a call is, in CSS pixels. Each tab keeps its own until it is closed. */
export const callChatWidth = new PersistedValue<number>(
  "ulmera:call-chat-width",
  {
    parse: (text) => {
      const px = Number(text);
      return px >= CALL_CHAT_WIDTH.min && Number.isFinite(px)
        ? clampWidth(px)
        : CALL_CHAT_WIDTH.usual;
    },
    format: String,
  },
  { followsTabs: false },
);

/** Whether the chat beside a call is open, and how wide it is. */
export function useChatPane(timelineId: string | null) {
  const [isOpen, setOpen] = useState(false);
  const [width, setWidth] = useState(() => callChatWidth.get());
  const toggle = () => {
    // What is there already is shown meanwhile, and without a line for good.
    if (!isOpen && timelineId)
      ulmeraOrNull()
        ?.timeline.open(timelineId)
        .catch(() => {});
    setOpen(!isOpen);
  };
  return { isOpen, width, setWidth, toggle, close: () => setOpen(false) };
}

type Props = {
  pane: ReturnType<typeof useChatPane>;
  isCompact: boolean;
  /** Of the call. */
  timelineId: string;
  /** That the call belongs to. */
  chat: Chat;
};

/** The chat of a call: beside it, or over it in a compact window. */
export function ChatPane({ pane, isCompact, timelineId, chat }: Props) {
  const element = useRef<HTMLElement>(null);
  // There it lies over the call, and the way back leads to that.
  useHistoryLayer(isCompact && pane.isOpen, pane.close);
  useEscape("rightPanel", pane.isOpen, pane.close);
  return (
    <AnimatePresence initial={false}>
      {pane.isOpen && (
        <motion.aside
          ref={element}
          initial={{ x: "100%" }}
          animate={{ x: 0 }}
          exit={{ x: "100%" }}
          transition={{ duration: isCompact ? 0.22 : 0.2, ease: [0.4, 0, 0.2, 1] }}
          style={{ width: isCompact ? "100%" : pane.width }}
          className="absolute inset-y-0 right-0 z-3 flex flex-col bg-chat-background pt-(--safe-top) sm:border-border sm:border-l"
        >
          <CallChatPanel timelineId={timelineId} chat={chat} onClose={pane.close} />
          {!isCompact && (
            <ResizeEdge
              target={element}
              side="left"
              hasGrip
              clamp={clampWidth}
              onResizing={pane.setWidth}
              onResized={(px) => {
                pane.setWidth(px);
                callChatWidth.set(px);
              }}
            />
          )}
        </motion.aside>
      )}
    </AnimatePresence>
  );
}
