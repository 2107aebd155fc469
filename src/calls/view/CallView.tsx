/*
 * Lays out a whole call: the stage with its tiles, the header and the control bar above it, and
 * the chat beside it. The facts and capabilities of the call come first, and the tiles, the hover
 * flag and the chat pane build on them. The header and the bar are measured, and their heights go
 * back to the stage as insets and CSS variables, so tiles keep clear of both.
 */
import { type CSSProperties, useMemo, useRef } from "react";
import { useCallCapabilities } from "@/derived/calls/capabilities";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { useSize } from "@/ui/use-size";
import { CallControlBar } from "../controls/entry";
import type { Insets } from "./AnimatedTileGrid";
import { CallHeader } from "./CallHeader";
import { ChatPane, useChatPane } from "./ChatPane";
import { Stage } from "./Stage";
import { type KnownCall, useCallFacts } from "./use-call-facts";
import { useCallTiles } from "./use-call-tiles";
import { useHoverFlag } from "./use-hover-flag";

type Props = KnownCall & {
  /** Makes the call small. Without it that can't be done. */
  onMinimize?: () => void;
  onLeave?: () => void;
};

/** A running call in full: everybody in it, its controls, and its chat beside them. */
export function CallView({ onMinimize, onLeave, ...known }: Props) {
  // Everything below uses these ids rather than the props, which may know less of the call.
  const { callId, chatId, chat, timelineId, title } = useCallFacts(known);
  const caps = useCallCapabilities(callId, chatId);
  const isCompact = useWindowSizeClass() === "compact";
  const { tiles, isMaximized, toggleMaximize } = useCallTiles(callId, chatId);
  // One flag for the stage, the header and the bar: all three get it, so the pointer counts on
  // each of them.
  const hover = useHoverFlag(isMaximized);
  const pane = useChatPane(timelineId);
  const header = useRef<HTMLDivElement>(null);
  const bar = useRef<HTMLDivElement>(null);
  // Stands in until the header has been measured; 80 pixels is the height of its row at a rem of
  // 16 pixels.
  const headerPx = useSize(header)?.height ?? 80;
  const barPx = useSize(bar)?.height ?? 84;
  // The grid works out its places anew whenever it gets another insets object, so this one is kept
  // while its numbers stay the same.
  const insets = useMemo(() => insetsFor(headerPx, barPx, isCompact), [headerPx, barPx, isCompact]);
  // Hidden by opacity alone, so both keep their height and still feel the pointer that brings them
  // back. Outside of full view they are always visible.
  const overPicture = cn(
    "absolute inset-x-0 z-2 transition-opacity duration-300",
    isMaximized && !hover.isOn && "opacity-0",
  );
  // In a wide window the open chat takes its width from the stage; in a compact one the stage
  // keeps its full width. The chat button and the pane both need the timeline and the chat, so
  // without either of them there is nothing to toggle.
  return (
    <section aria-label={title} className="relative size-full overflow-clip bg-background">
      <div
        className="absolute inset-y-0 left-0 bg-[radial-gradient(80%_60%_at_50%_0%,hsl(var(--noise-a)/0.16),transparent)]"
        style={
          {
            right: pane.isOpen && !isCompact ? pane.width : 0,
            // What a tile in full keeps its names, marks and second picture clear of.
            "--call-bar": `${barPx}px`,
            "--call-header": `${headerPx}px`,
          } as CSSProperties
        }
      >
        <Stage
          tiles={tiles}
          insets={insets}
          barPx={barPx}
          isCompact={isCompact}
          hover={hover}
          onToggleMaximize={toggleMaximize}
          callTimelineId={timelineId}
          mainTimelineId={uuidToString(chat?.timelineId)}
        />
        <div ref={header} {...hover.props} className={cn(overPicture, "top-0 pt-(--safe-top)")}>
          <CallHeader {...{ title, caps, callId, chatId }} isOnPicture={isMaximized} />
        </div>
        <div
          ref={bar}
          data-slot="call-controls"
          {...hover.props}
          className={cn(
            overPicture,
            "bottom-0 px-2 pb-[max(28px,var(--safe-bottom))]",
            // Beside its buttons tiles can be pressed.
            !isMaximized && "pointer-events-none",
          )}
        >
          <CallControlBar
            caps={caps}
            onMinimize={onMinimize}
            onLeave={onLeave}
            onToggleChat={timelineId && chat ? pane.toggle : undefined}
            isChatOpen={pane.isOpen}
            callId={callId}
            chatId={chatId}
          />
        </div>
      </div>
      {timelineId && chat && (
        <ChatPane pane={pane} isCompact={isCompact} timelineId={timelineId} chat={chat} />
      )}
    </section>
  );
}

/** A bar of one row with what lies below it. */
const oneRowPx = 100;

/** What the grid leaves to the header and the bar. */
function insetsFor(headerPx: number, barPx: number, isCompact: boolean): Insets {
  const side = isCompact ? 8 : 32;
  // A bar of 84 pixels leaves 112 free, one of 150 leaves 174. Exactly 100 still counts as one
  // row.
  const bottom = barPx + (barPx > oneRowPx ? 24 : 28);
  return { top: headerPx + 16, right: side, bottom, left: side };
}
