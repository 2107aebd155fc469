import { CloseButton } from "./CloseButton";
import { OverlayPanel, type OverlayPanelProps, OverlayRoot } from "./OverlayPanel";

/** A dialog that is a centred panel in every window. Most dialogs are a `ResponsiveDialog`. */
export const Dialog = OverlayRoot;

type DialogContentProps = Omit<OverlayPanelProps, "form"> & { showCloseButton?: boolean };

export function DialogContent({ showCloseButton = true, children, ...props }: DialogContentProps) {
  return (
    <OverlayPanel form="dialog" {...props}>
      {children}
      {showCloseButton && <CloseButton className="top-2 right-2" />}
    </OverlayPanel>
  );
}
