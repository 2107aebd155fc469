import { createContext, useContext } from "react";
import type { Size } from "@/ui/controls/size-scale";

/** Everything in a tile follows the tile's own size, never the window's. */
export type TileSizeClass = "xs" | "sm" | "md" | "lg" | "xl";

/** By the smaller side of the tile, in pixels. */
export function tileSizeClass(side: number): TileSizeClass {
  if (side < 120) return "xs";
  if (side < 220) return "sm";
  if (side < 360) return "md";
  return side < 640 ? "lg" : "xl";
}

/** What the sizes of `tile.css` can't reach: those of the kit's pictures. */
export const tilePictures: Record<TileSizeClass, { avatar: Size; sound: Size }> = {
  xs: { avatar: "md", sound: "lg" },
  sm: { avatar: "lg", sound: "lg" },
  md: { avatar: "xl", sound: "xl" },
  lg: { avatar: "2xl", sound: "2xl" },
  xl: { avatar: "3xl", sound: "3xl" },
};

export const TileSizeContext = createContext<TileSizeClass>("md");
export const useTileSize = (): TileSizeClass => useContext(TileSizeContext);

/** Small tiles show less. */
export const isRoomy = (size: TileSizeClass): boolean => size !== "xs" && size !== "sm";
