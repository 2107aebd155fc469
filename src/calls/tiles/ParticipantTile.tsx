/*
 * Draws a participant's picture with its marks and overlays, and keeps the little state these
 * share. The outer component provides the measured size, so what is drawn inside it can ask for
 * that size. The inner one owns whether the statistics are open: the menu toggles it, the panel
 * closes it, and a tile that shrinks too far drops it. Maximizing is merely asked for through a
 * callback, and the answer comes back as a prop. The content chooses a main track from screen and
 * camera, falls back to an avatar, and looks through the timelines for a bot's panel.
 */
import { Hand, TriangleAlert } from "lucide-react";
import { memo, useState } from "react";
import { raisedHandsStore } from "@/derived/calls/raised-hands";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import { useQuality, useTrack } from "@/media/use-media-room";
import { participantStatsSlot } from "@/shell/slots/calls";
import { Slot } from "@/shell/slots/slot";
import { cn } from "@/ui/cn";
import { AvatarBlock } from "./AvatarBlock";
import { BotCallPanel } from "./BotCallPanel";
import { type BotCallPanelMatch, findBotCallPanelMessage } from "./bot-call-panel";
import { NameBadge } from "./NameBadge";
import { OwnPresses } from "./OwnPresses";
import { Reactions } from "./Reactions";
import { TileGround } from "./TileBox";
import { TileButton } from "./TileButton";
import { TileFrame } from "./TileFrame";
import { TileMenu } from "./TileMenu";
import { TrackVideo } from "./TrackVideo";
import { isRoomy, useTileSize } from "./tile-size";
import { usePerson } from "./use-person";
import { useZoom } from "./use-zoom";

export type ParticipantTileProps = {
  /**
   * The tile is memoized with React's shallow comparison, so a callback created anew on every
   * render of the parent would defeat it. Since the callback is given the identity, one stable
   * function can serve many tiles.
   */
  participant: MediaParticipant;
  /** Shows the participant in full, or no longer. */
  onToggleMaximize?: (identity: string) => void;
  /**
   * Held by the caller: a double click asks for a change, but the tile looks the same until this
   * prop changes.
   */
  isMaximized?: boolean;
  /** Without corners, edge and name, for a place that has its own. */
  bare?: boolean;
  /** Where a bot's panel is looked for: the timeline of the call, and that of its chat. */
  callTimelineId?: string | null;
  mainTimelineId?: string | null;
};

/** One participant of a call. */
export const ParticipantTile = memo((props: ParticipantTileProps) => (
  <TileGround>
    <Tile {...props} />
  </TileGround>
));

/**
 * Has to be rendered inside TileGround, because the size it reads comes from the context provided
 * there. That is why it is apart from the exported component.
 */
function Tile({
  participant,
  onToggleMaximize,
  isMaximized = false,
  bare = false,
  callTimelineId,
  mainTimelineId,
}: ParticipantTileProps) {
  const [isStatsOpen, setStatsOpen] = useState(false);
  // At "xs" the menu gets no toggle, and therefore no entry for the statistics.
  const hasRoomForStats = useTileSize() !== "xs";
  // Setting state while rendering makes React start this component over before it draws the
  // children, so the statistics are never drawn in a tile too small for them. The check of
  // isStatsOpen ends the loop after one round. When the tile grows again, they stay closed until
  // somebody opens them.
  if (isStatsOpen && !hasRoomForStats) setStatsOpen(false);
  // Both the double click and the button for the keyboard end here. Without a callback nothing
  // happens.
  const toggleMaximize = () => onToggleMaximize?.(participant.identity);
  return (
    <TileMenu
      participant={participant}
      isStatsOpen={isStatsOpen}
      onToggleStats={hasRoomForStats ? () => setStatsOpen(!isStatsOpen) : undefined}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the tile's button does the same */}
      <div className="size-full rounded-[inherit]" onDoubleClick={toggleMaximize}>
        <TileFrame participant={participant} isMaximized={isMaximized} bare={bare}>
          <TileContent
            participant={participant}
            isMaximized={isMaximized}
            bare={bare}
            callTimelineId={callTimelineId}
            mainTimelineId={mainTimelineId}
          />
          {isStatsOpen && (
            <Statistics participant={participant} onClose={() => setStatsOpen(false)} />
          )}
          <TileButton participant={participant} onPress={toggleMaximize} />
        </TileFrame>
      </div>
    </TileMenu>
  );
}

/**
 * Tile has already filled in the defaults, so these three are required here; the timelines may
 * still be missing or null.
 */
type ContentProps = Required<Pick<ParticipantTileProps, "participant" | "isMaximized" | "bare">> &
  Pick<ParticipantTileProps, "callTimelineId" | "mainTimelineId">;

/** Everything but the edge: nothing of it is drawn anew when somebody speaks. */
function TileContent(props: ContentProps) {
  const { participant, isMaximized, bare } = props;
  const size = useTileSize();
  const camera = useTrack(participant, "camera");
  const screen = useTrack(participant, "screen_share");
  // A screen goes first as soon as its track exists, even while it is muted. The camera is then
  // left for the small picture in the corner.
  const main = screen ?? camera;
  // When this is false but there is a track, its video stays mounted and merely turns invisible
  // under the avatar. Turning the camera on again needs no new element.
  const isVideoOn = main !== undefined && !main.isMuted && main.isEnabled;
  const panel = useBotPanel(props);
  // The ref sits on the main picture alone. The name and the small camera are its siblings, so a
  // transform on that element doesn't move or enlarge them.
  const { picture, reset, boxProps } = useZoom(isVideoOn);
  // One constant for the whole condition also lets TypeScript know, where it is checked below,
  // that the camera is there.
  const hasSmallCamera = screen && camera && !camera.isMuted && isRoomy(size);
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the wheel and a drag look closer */}
      <div
        {...boxProps}
        onDoubleClick={reset}
        className="absolute inset-0 overflow-clip rounded-[inherit] data-zoomed:cursor-grab data-zoomed:touch-none data-zoomed:active:cursor-grabbing"
      >
        {main && (
          <div
            ref={picture}
            className={cn(
              "absolute inset-0 origin-top-left transition-transform duration-90 ease-out",
              !isVideoOn && "invisible",
              main === camera && "bg-black",
            )}
          >
            <TrackVideo track={main} isMirrored={participant.isLocal && main === camera} />
          </div>
        )}
        {!isVideoOn && <AvatarBlock participant={participant} hasPanel={panel !== null} />}
        {isVideoOn && !bare && <NameBadge participant={participant} isMaximized={isMaximized} />}
        {hasSmallCamera && (
          <div
            className={cn(
              "absolute aspect-video w-[clamp(96px,35%,320px)] overflow-clip rounded-lg bg-black shadow-[0_0_0_2px_rgb(255_255_255/0.85),0_4px_16px_rgb(0_0_0/0.3)]",
              // It stands above the strip of the others.
              isMaximized
                ? "bottom-[max(var(--call-bar,84px)+20px,var(--covered-left,0px)+16px)] left-6"
                : "bottom-[max(var(--tile-edge),var(--covered-left,0px))] left-(--tile-edge)",
            )}
          >
            <TrackVideo track={camera} isMirrored={participant.isLocal} />
          </div>
        )}
      </div>
      {panel && <BotCallPanel {...panel} />}
      <Marks participant={participant} isOnPicture={isVideoOn} />
    </>
  );
}

function useBotPanel({ participant, mainTimelineId, callTimelineId }: ContentProps) {
  const { isBot } = usePerson(participant);
  const size = useTileSize();
  // A hook can't be skipped, so for people and for small tiles the search is given no id and ends
  // at once with null.
  const botId = isBot && isRoomy(size) ? participant.identity : "";
  return useDerived<BotCallPanelMatch | null>(
    () => {
      // Leaves out ids that are null or undefined: from null and "a" comes a list with just "a".
      // The order counts, since the search prefers the earlier timeline when two messages are
      // equally new. Each search also builds a new match object, which is why the comparison below
      // goes by the message.
      const timelineIds = [mainTimelineId, callTimelineId].flatMap((id) => id || []);
      return findBotCallPanelMessage(botId, timelineIds);
    },
    [botId, mainTimelineId, callTimelineId],
    (before, now) => before?.message === now?.message,
  );
}

type MarksProps = { participant: MediaParticipant; isOnPicture: boolean };

/** What lies over the picture: a bot's tag, a raised hand, reactions, a lost connection. */
function Marks({ participant, isOnPicture }: MarksProps) {
  const translate = useTranslate();
  const size = useTileSize();
  const { isBot } = usePerson(participant);
  // No row for somebody means that their hand is down.
  const isHandRaised = useRow(raisedHandsStore, participant.identity) === true;
  // On one's own tile a lost connection isn't shown by this layer.
  const isLost = useQuality(participant) === "lost" && !participant.isLocal;
  return (
    <>
      {isBot && (
        <span
          className={cn(
            "absolute top-[calc(var(--tile-top)+12px)] right-3 rounded-sm px-1.75 text-xs lowercase leading-5",
            isOnPicture
              ? "bg-overlay/55 text-overlay-foreground"
              : "bg-tint-pressed text-muted-foreground",
          )}
        >
          {translate("ulmera.middle.bubble.botTag")}
        </span>
      )}
      {isHandRaised && (
        <span className="absolute top-[calc(var(--tile-top)+var(--hand-edge))] right-(--hand-edge) grid size-(--hand-box) place-items-center rounded-full bg-accent text-accent-foreground">
          <Hand aria-hidden="true" className="size-(--hand-icon) stroke-2" />
        </span>
      )}
      <Reactions identity={participant.identity} />
      {isLost && (
        <div className="absolute inset-0 grid place-content-center justify-items-center gap-2 rounded-[inherit] bg-overlay/62 font-semibold text-overlay-foreground text-sm">
          <TriangleAlert aria-hidden="true" className={size === "xs" ? "size-4" : "size-6"} />
          <span className={size === "xs" ? "sr-only" : undefined}>
            {translate("ulmera.calls.tile.connectionLost")}
          </span>
        </div>
      )}
    </>
  );
}

/**
 * The wrapper has no box of its own, so the slot's content is laid out as if it weren't there.
 * Events still pass through it and stop, so a double click in the statistics doesn't maximize the
 * tile.
 */
const Statistics = (props: { participant: MediaParticipant; onClose: () => void }) => (
  <OwnPresses className="contents">
    <Slot of={participantStatsSlot} {...props} />
  </OwnPresses>
);
