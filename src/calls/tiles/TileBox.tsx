import "./tile.css";
import { type ComponentProps, useCallback, useState } from "react";
import { cn } from "@/ui/cn";
import { TileSizeContext, tileSizeClass } from "./tile-size";

/** The ground of a tile: what lies inside follows its size. */
export function TileBox({ className, children, ...props }: ComponentProps<"div">) {
  const [size, setSize] = useState(tileSizeClass(250));
  const measure = useCallback((ground: HTMLElement | null) => {
    if (!ground) return;
    const observer = new ResizeObserver(() =>
      setSize(tileSizeClass(Math.min(ground.clientWidth, ground.clientHeight))),
    );
    observer.observe(ground);
    return () => observer.disconnect();
  }, []);
  return (
    <div
      data-slot="call-tile"
      data-tile-size={size}
      className={cn("call-tile relative isolate size-full", className)}
      {...props}
    >
      <span ref={measure} aria-hidden="true" className="pointer-events-none absolute inset-0" />
      <TileSizeContext value={size}>{children}</TileSizeContext>
    </div>
  );
}
