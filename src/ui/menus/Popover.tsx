/*
 * Wraps the Radix popover in the look and stacking of the other popups. The root and the anchor
 * are passed on unchanged; `PopoverContent` takes a level, sets it as its `zIndex` and hands the
 * same one to the `OverlayLayer` around its children.
 */
import { Popover as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { keepOpenForAbove } from "../overlays/above-dialogs";
import { OverlayLayer, useOverlayLevel } from "../overlays/overlay-level";
import { popupList } from "./styles";

export const Popover = Primitive.Root;

export function PopoverTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="popover-trigger" {...props} />;
}

export const PopoverAnchor = Primitive.Anchor;

type PopoverContentProps = ComponentProps<typeof Primitive.Content> & {
  /** The element that takes the popover; the body without one. */
  container?: HTMLElement | null;
};

export function PopoverContent({
  align = "center",
  sideOffset = 4,
  container,
  className,
  style,
  onInteractOutside,
  children,
  ...props
}: PopoverContentProps) {
  const level = useOverlayLevel("popup");
  return (
    <Primitive.Portal container={container}>
      <Primitive.Content
        data-slot="popover-content"
        align={align}
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(popupList, "flex w-72 flex-col gap-2 p-2", className)}
        style={{ ...style, zIndex: level }}
        // React would hand it on: a chat's menu must not open over the popover.
        onContextMenu={(event) => event.stopPropagation()}
        onInteractOutside={(event) => {
          // The caller's handler is taken out of the props and runs first, so `keepOpenForAbove`
          // gets the event with whatever the caller did to it. Left in the spread below, it would
          // replace this handler altogether.
          onInteractOutside?.(event);
          keepOpenForAbove(event);
        }}
        {...props}
      >
        <OverlayLayer level={level}>{children}</OverlayLayer>
      </Primitive.Content>
    </Primitive.Portal>
  );
}
