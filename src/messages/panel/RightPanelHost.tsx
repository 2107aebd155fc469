import { useDeferredValue, useSyncExternalStore } from "react";
import { useValue } from "@/lib/store/hooks";
import { leftColumnWidth } from "@/shell/navigation/left-width";
import { rightPanelRange, roomBesideChat } from "@/shell/navigation/panel-room";
import { useShownChat } from "@/shell/navigation/peeks";
import { closeRightPanel, rightPanel } from "@/shell/navigation/right-panel";
import { useEscape } from "@/ui/history/escape";
import { LastLook } from "@/ui/LastLook";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { CompactPanelSheet } from "./CompactPanelSheet";
import { ResizableRightPanel } from "./ResizableRightPanel";
import { RightPanelView } from "./RightPanelView";
import { useInfoOfNextChat } from "./use-info-of-next-chat";
import { rightPanelWidthStore, setRightPanelWidth } from "./width";

/** What belongs to the open chat: beside it, or over it where there is no room. */
export function RightPanelHost() {
  const panel = useValue(rightPanel);
  const isOpen = panel !== null;
  const isCompact = useWindowSizeClass() === "compact";
  const room = useRoomBesideChat();
  const isBeside = !isCompact && room >= rightPanelRange.min;
  const width = useValue(rightPanelWidthStore);
  useInfoOfNextChat(isBeside);
  useEscape("rightPanel", isOpen, closeRightPanel);

  const shown = useStillShown(panel);
  // The next view may take a moment to draw; the key or click that asked for it doesn't wait.
  const late = useDeferredValue(shown);
  // A phone's sheet opens anew each time, never with the view before.
  const drawn = isCompact ? shown : late;
  const isGone = useShownChat(drawn?.chatId ?? null) === undefined;
  const content = drawn && (
    <LastLook of={drawn.chatId} isGone={isGone}>
      <RightPanelView panel={drawn} />
    </LastLook>
  );
  if (isCompact) {
    // Messages lie on the same ground as in the chat.
    const ground = drawn?.kind === "info" ? undefined : "grain";
    return (
      <CompactPanelSheet open={isOpen} onClose={closeRightPanel} className={ground}>
        {content}
      </CompactPanelSheet>
    );
  }
  const maxWidth = Math.min(rightPanelRange.max, room);
  return (
    <ResizableRightPanel
      open={isOpen}
      width={Math.min(width, maxWidth)}
      maxWidth={maxWidth}
      onResize={setRightPanelWidth}
      covers={!isBeside}
    >
      {content}
    </ResizableRightPanel>
  );
}

function useRoomBesideChat(): number {
  useValue(leftColumnWidth);
  return useSyncExternalStore(onWindowResize, roomBesideChat);
}

function onWindowResize(wake: () => void): () => void {
  addEventListener("resize", wake);
  return () => removeEventListener("resize", wake);
}
