import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { CloseButton } from "./CloseButton";
import { OverlayPanel, type OverlayPanelProps, OverlayRoot, useOverlayClose } from "./OverlayPanel";

export { DialogDescription as DrawerDescription } from "./DialogParts";

/** A bottom sheet: closes by its button, the backdrop, a pull down and Escape. */
export const Drawer = OverlayRoot;

export function DrawerTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="drawer-trigger" {...props} />;
}

/** The sheet with its backdrop. */
export function DrawerContent(props: Omit<OverlayPanelProps, "form">) {
  return <OverlayPanel form="sheet" {...props} />;
}

export function DrawerCloseButton({ className, ...props }: ComponentProps<typeof CloseButton>) {
  if (!useOverlayClose()) return null;
  return (
    <Primitive.Close asChild>
      <CloseButton
        data-slot="drawer-close"
        // Above the grabber, which lies over the whole width.
        className={cn("absolute top-3 right-3 z-1", className)}
        {...props}
      />
    </Primitive.Close>
  );
}

export function DrawerTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="drawer-title"
      className={cn("font-bold font-title text-base", className)}
      {...props}
    />
  );
}
