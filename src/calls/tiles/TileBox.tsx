import "./tile.css";
import { type ComponentProps, type ReactNode, useCallback, useState } from "react";
import { cn } from "@/ui/cn";
import { TileSizeContext, tileSizeClass, useTileSize } from "./tile-size";

/** So high is a tile that has room for the smallest face and its mark. */
const smallestPx = 50;

/** The place of a tile. Everything about the tile follows its size, also the tile's menu. */
export function TileGround({ children }: { children: ReactNode }) {
  const [size, setSize] = useState(tileSizeClass(250));
  const measure = useCallback((ground: HTMLElement | null) => {
    if (!ground) return;
    const follow = () => {
      const side = Math.min(ground.clientWidth, ground.clientHeight);
      // What isn't drawn has no size yet.
      if (side === 0) return;
      setSize(tileSizeClass(side));
      // A phone's strip of many people: faces shrink with it, and names would cover them.
      ground.style.setProperty("--face-scale", String(Math.min(1, side / smallestPx)));
      ground.toggleAttribute("data-tiny", side < smallestPx);
    };
    // The observer speaks up a frame late: the face would be seen in another size first.
    follow();
    const observer = new ResizeObserver(follow);
    observer.observe(ground);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={measure} className="size-full rounded-[inherit]">
      <TileSizeContext value={size}>{children}</TileSizeContext>
    </div>
  );
}

/** The tile itself, as large as its ground. */
export const TileBox = ({ className, ...props }: ComponentProps<"div">) => (
  <div
    data-slot="call-tile"
    data-tile-size={useTileSize()}
    className={cn("call-tile relative isolate size-full", className)}
    {...props}
  />
);
