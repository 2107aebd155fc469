import { type CSSProperties, useMemo } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { ParticipantTile, ReconnectingTile } from "../tiles/entry";
import { AnimatedTileGrid, type Insets, type Tile } from "./AnimatedTileGrid";
import { type CallTile, coveredCorners, placeOutsideGrid } from "./call-tiles";
import type { TilePlace } from "./tile-grid";
import { horizontalTilesLayout, verticalTilesLayout } from "./tile-rules";
import type { HoverFlag } from "./use-hover-flag";

type Props = {
  tiles: readonly CallTile[];
  insets: Insets;
  /** How high the control bar is, with what lies below it. */
  barPx: number;
  isCompact: boolean;
  hover: HoverFlag;
  onToggleMaximize: (identity: string) => void;
  callTimelineId: string | null;
  mainTimelineId: string | null;
};

/** Everybody in the call: in the grid, in full, or in the strip of the others. */
export function Stage({ tiles, insets, barPx, isCompact, hover, ...forTiles }: Props) {
  const { onToggleMaximize, callTimelineId, mainTimelineId } = forTiles;
  const placeOutside = useMemo(
    () => placeOutsideGrid(tiles, insets, barPx),
    [tiles, insets, barPx],
  );
  const isFull = tiles.some((tile) => tile.kind === "live" && tile.where === "full");
  const stripClass = cn(
    "size-full transition-opacity duration-300",
    !hover.isOn && "opacity-0",
    // Where nothing hovers, nothing would bring it up; over a picture in full a tap does.
    !isFull && "[@media(hover:none)]:opacity-100",
  );
  const stripIndex = tiles.findIndex(({ kind }) => kind === "strip");
  const buildTile = (
    tile: CallTile,
    place: TilePlace,
    places: readonly (TilePlace | null)[],
  ): Tile => {
    if (tile.kind === "strip") {
      const body = (
        <StripGround identities={tile.identities} className={stripClass} {...hover.props} />
      );
      return { id: "strip", body };
    }
    if (tile.kind === "reconnecting" || tile.kind === "entering") {
      const body = (
        <div className={inGrid}>
          <ReconnectingTile userId={tile.userId} isNew={tile.kind === "entering"} />
        </div>
      );
      return { id: tile.userId, body };
    }
    const { participant, where } = tile;
    // What stands at the lower edge keeps above the strip.
    const corners = coveredCorners(place, places[stripIndex]);
    const style = {
      "--covered": `${corners.middle}px`,
      "--covered-left": `${corners.left}px`,
      "--covered-right": `${corners.right}px`,
    } as CSSProperties;
    const body = (
      <div
        id={tileId(participant.identity)}
        {...(where === "strip" && hover.props)}
        {...(where === "full" && hover.pictureProps)}
        className={where === "grid" ? inGrid : where === "strip" ? stripClass : "size-full"}
        style={where === "strip" ? undefined : style}
      >
        <ParticipantTile
          participant={participant}
          onToggleMaximize={onToggleMaximize}
          isMaximized={where === "full"}
          callTimelineId={callTimelineId}
          mainTimelineId={mainTimelineId}
        />
      </div>
    );
    return { id: participant.identity, body };
  };
  return (
    <AnimatedTileGrid
      items={tiles}
      tileBuilder={buildTile}
      tileAspectRatio={16 / 9}
      horizontalTilesLayout={horizontalTilesLayout}
      verticalTilesLayout={verticalTilesLayout[isCompact ? "compact" : "usual"]}
      animationCurve="decelerate"
      animationDurationMs={150}
      insets={insets}
      placeOutside={placeOutside}
    />
  );
}

/** 8 px inside its place, and of the shape of a picture there. */
const inGrid = "mx-auto my-2 aspect-video h-[calc(100%-1rem)]";

const tileId = (identity: string) => `call-tile-${identity}`;

type GroundProps = HoverFlag["props"] & { identities: readonly string[]; className: string };

/** What the strip of the others lies on. Its tiles stand beside it, or their videos would begin anew. */
function StripGround({ identities, className, ...hoverProps }: GroundProps) {
  const translate = useTranslate();
  return (
    <section
      aria-label={translate("ulmera.calls.layout.collapsed")}
      aria-owns={identities.map(tileId).join(" ")}
      {...hoverProps}
      className={cn(
        "rounded-[20px] bg-island/72 shadow-popup backdrop-blur-xl backdrop-saturate-130",
        className,
      )}
    />
  );
}
