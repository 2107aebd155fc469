import { clamp } from "@/lib/clamp";
import type { MediaParticipant } from "@/media/media-room";
import type { Size } from "@/ui/use-size";
import type { Insets, OutsidePlace } from "./AnimatedTileGrid";
import type { TilePlace } from "./tile-grid";
import type { Listed } from "./use-roster";

/**
 * What stands in a call, always in this order, so that a tile stays the same element wherever it goes:
 * into the grid, into the strip of the others below it, or over everything.
 */
export type CallTile =
  /** What the strip lies on. */
  | { readonly kind: "strip"; readonly identities: readonly string[] }
  | {
      readonly kind: "live";
      readonly participant: MediaParticipant;
      readonly where: "grid" | "strip" | "full";
    }
  | { readonly kind: "reconnecting"; readonly userId: string }
  /** Whoever is in the call, until the room has let the user in. */
  | { readonly kind: "entering"; readonly userId: string };

type Wishes = {
  readonly maximized: MediaParticipant | undefined;
  readonly hidesSelf: boolean;
  /** Only who shares a screen stands in the grid; for as long as somebody does. */
  readonly sharing: ReadonlySet<string> | null;
  /** Users who fell out of the room. */
  readonly missing: readonly string[];
};

export function callTiles(
  participants: readonly MediaParticipant[],
  { maximized, hidesSelf, sharing, missing }: Wishes,
): CallTile[] {
  const isCollapsed = ({ identity, isLocal }: MediaParticipant) =>
    (hidesSelf && isLocal) || (sharing !== null && !sharing.has(identity));
  const live = participants.map((participant) => {
    const isAside = maximized ? participant !== maximized : isCollapsed(participant);
    const where = participant === maximized ? "full" : isAside ? "strip" : "grid";
    return { kind: "live", participant, where } as const;
  });
  const identities = live.flatMap(({ where, participant }) =>
    where === "strip" ? participant.identity : [],
  );
  const waitsForOthers = !maximized && sharing === null;
  // Whoever is back is there before they are known not to be missing.
  const isThere = (userId: string) => participants.some(({ identity }) => identity === userId);
  const gone = waitsForOthers ? missing.filter((userId) => !isThere(userId)) : [];
  return [
    ...(identities.length > 0 ? [{ kind: "strip", identities } as const] : []),
    ...live,
    ...gone.map((userId) => ({ kind: "reconnecting", userId }) as const),
  ];
}

/**
 * Whoever will stand in the grid once the room has let the user in: nobody moves when it does. The strip
 * comes with the room.
 */
export function enteringTiles(
  selfId: string,
  listed: readonly Listed[],
  { hidesSelf, accentsStreams }: { readonly hidesSelf: boolean; readonly accentsStreams: boolean },
): CallTile[] {
  const others = listed.filter(({ userId }) => userId !== selfId);
  const sharing = accentsStreams ? others.filter(({ isSharing }) => isSharing) : [];
  const isAccented = sharing.length > 0;
  const people = (isAccented ? sharing : others).map(({ userId }) => userId);
  if (!isAccented && !hidesSelf) people.unshift(selfId);
  return people.map((userId) => ({ kind: "entering", userId }));
}

const [gapPx, widestPx, marginPx] = [8, 200, 8];
/** So wide the widest second picture is, and a long name, with what lies beside them. */
const [picturePx, namePx] = [344, 240];

/** One row of equal tiles in the middle of a place that is so wide, standing on `bottom`. */
export function stripPlaces(
  count: number,
  { left, width, bottom }: { left: number; width: number; bottom: number },
): TilePlace[] {
  const gaps = gapPx * (count - 1);
  const tile = clamp((width - gaps) / count, 0, widestPx);
  const height = (tile * 9) / 16;
  const start = left + (width - count * tile - gaps) / 2;
  return Array.from({ length: count }, (_, index) => ({
    x: start + index * (tile + gapPx),
    y: bottom - height,
    width: tile,
    height,
  }));
}

function around(places: readonly TilePlace[]): TilePlace {
  const [first, last] = [places[0], places.at(-1)];
  if (!first || !last) return { x: 0, y: 0, width: 0, height: 0 };
  return {
    x: first.x - marginPx,
    y: first.y - marginPx,
    width: last.x + last.width - first.x + 2 * marginPx,
    height: first.height + 2 * marginPx,
  };
}

/** How high the strip reaches over the lower edge of a tile, and over its corners. */
export function coveredCorners(tile: TilePlace, strip: TilePlace | null | undefined) {
  const height = strip ? Math.max(0, tile.y + tile.height - strip.y) : 0;
  const isOverLeft = strip && strip.x < tile.x + Math.min(picturePx, tile.width / 2);
  const isOverRight = strip && strip.x + strip.width > tile.x + tile.width - namePx;
  return { middle: height, left: isOverLeft ? height : 0, right: isOverRight ? height : 0 };
}

/**
 * Places everything that isn't in the grid. The strip ends where the grid does; below a picture in
 * full, which needs no room of its own, it stands right above the bar.
 */
export function placeOutsideGrid(tiles: readonly CallTile[], insets: Insets, barPx: number) {
  const strip = tiles.find((tile) => tile.kind === "strip");
  const isFull = tiles.some((tile) => tile.kind === "live" && tile.where === "full");
  // On a phone the strip would touch both edges.
  const left = Math.max(insets.left, 2 * marginPx);
  const right = Math.max(insets.right, 2 * marginPx);
  const placesIn = ({ width, height }: Size) =>
    stripPlaces(strip?.identities.length ?? 0, {
      left,
      width: width - left - right,
      bottom: height - (isFull ? barPx + 2 * marginPx : insets.bottom),
    });
  return (tile: CallTile, size: Size): OutsidePlace | null => {
    if (tile.kind === "strip") return { ...around(placesIn(size)), level: 2 };
    if (tile.kind !== "live" || tile.where === "grid") return null;
    if (tile.where === "full") return { x: 0, y: 0, ...size, level: 1 };
    const index = strip?.identities.indexOf(tile.participant.identity) ?? -1;
    const place = placesIn(size)[index];
    return place ? { ...place, level: 3 } : null;
  };
}
