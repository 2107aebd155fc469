import type { ComponentProps, SyntheticEvent } from "react";

const keep = (event: SyntheticEvent) => event.stopPropagation();

/** What has controls of its own on a tile: a press there is none on the tile, nor on a card around it. */
export const OwnPresses = (props: ComponentProps<"div">) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: its controls are inside
  // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard reaches them without the tile
  <div
    onPointerDown={keep}
    onPointerMove={keep}
    onPointerUp={keep}
    onClick={keep}
    onDoubleClick={keep}
    {...props}
  />
);
