/*
 * Fixes the shared overlay panel to its dialog form and adds a closing cross in the corner, unless
 * the caller declines it.
 */
import { Dialog as Primitive } from "radix-ui";
import { CloseButton } from "./CloseButton";
import { OverlayPanel, type OverlayPanelProps, OverlayRoot, useOverlayClose } from "./OverlayPanel";

/** A dialog that is a centred panel in every window. Most dialogs are a `ResponsiveDialog`. */
export const Dialog = OverlayRoot;

export function DialogCornerButton() {
  // The cross is left out where `useOverlayClose` yields nothing, even if `showCloseButton` is
  // true.
  if (!useOverlayClose()) return null;
  return (
    <Primitive.Close asChild>
      <CloseButton data-slot="dialog-close" className="absolute top-4 right-3" />
    </Primitive.Close>
  );
}

type DialogContentProps = Omit<OverlayPanelProps, "form"> & { showCloseButton?: boolean };

export function DialogContent({ showCloseButton = true, children, ...props }: DialogContentProps) {
  return (
    <OverlayPanel form="dialog" {...props}>
      {children}
      {showCloseButton && <DialogCornerButton />}
    </OverlayPanel>
  );
}
