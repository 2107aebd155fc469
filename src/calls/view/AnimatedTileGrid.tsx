import { type ReactNode, useMemo, useRef } from "react";
import { type Size, useSize } from "@/ui/use-size";
import { arrangeTiles, placeTile, type TileColumnRule, type TilePlace } from "./tile-grid";

const curves = {
  linear: "linear",
  decelerate: "cubic-bezier(0, 0, 0.2, 1)",
  easeOut: "ease-out",
} as const;

export type Tile = { readonly id: string; readonly body: ReactNode };
export type Insets = {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
};

type Props<Item> = {
  items: readonly Item[];
  /**
   * Its `id` is what a tile is known by when its place changes. All places come along, in the order of
   * the items.
   */
  tileBuilder: (item: Item, place: TilePlace, places: readonly (TilePlace | null)[]) => Tile;
  /** Width over height. */
  tileAspectRatio?: number;
  horizontalTilesLayout?: readonly TileColumnRule[];
  verticalTilesLayout?: readonly TileColumnRule[];
  animationCurve?: keyof typeof curves;
  animationDurationMs?: number;
  /** What the grid leaves free at the edges. */
  insets?: Insets;
  /**
   * Where a tile stands that isn't part of the grid; null for the others. It stays the same element
   * when it comes or goes: a video in it runs on.
   */
  placeOutside?: (item: Item, size: Size) => OutsidePlace | null;
};

/** The higher one covers the lower; the grid is 0. */
export type OutsidePlace = TilePlace & { readonly level: number };

const noInsets: Insets = { top: 0, right: 0, bottom: 0, left: 0 };

/** Tiles as large as they can be, which glide to their new places when others come and go. */
export function AnimatedTileGrid<Item>({
  items,
  tileBuilder,
  tileAspectRatio = 1,
  horizontalTilesLayout: horizontal,
  verticalTilesLayout: vertical,
  animationCurve = "decelerate",
  animationDurationMs = 250,
  insets = noInsets,
  placeOutside,
}: Props<Item>) {
  const box = useRef<HTMLDivElement>(null);
  const size = useSize(box);
  const places = useMemo(() => {
    if (!size || size.width === 0 || size.height === 0) return null;
    const outside = items.map((item) => placeOutside?.(item, size) ?? null);
    const count = outside.filter((place) => place === null).length;
    const area = {
      width: size.width - insets.left - insets.right,
      height: size.height - insets.top - insets.bottom,
    };
    const rules = { aspectRatio: tileAspectRatio, horizontal, vertical };
    const layout = arrangeTiles(count, area, rules);
    let index = 0;
    return outside.map((place) => {
      if (place || !layout) return place;
      const { x, y, ...size } = placeTile(index++, count, layout);
      return { x: x + insets.left, y: y + insets.top, ...size, level: 0 };
    });
  }, [size, items, placeOutside, insets, tileAspectRatio, horizontal, vertical]);
  const transition = `translate ${animationDurationMs}ms ${curves[animationCurve]}`;
  return (
    <div ref={box} className="absolute inset-0 overflow-clip">
      {places &&
        items.map((item, index) => {
          const place = places[index];
          if (!place) return null;
          const { id, body } = tileBuilder(item, place, places);
          const { x, y, width, height, level } = place;
          return (
            <div
              key={id}
              style={{ translate: `${x}px ${y}px`, width, height, zIndex: level, transition }}
              className="absolute top-0 left-0 motion-reduce:transition-none!"
            >
              {body}
            </div>
          );
        })}
    </div>
  );
}
