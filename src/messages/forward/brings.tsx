/*
 * Connects the forward dialog to the rest of the app: openForward requests are written to
 * forwardRequest, and the mounted host opens the dialog while that value isn't null. The dialog's
 * code is imported lazily, and closing it sets the value back to null.
 */
import { Suspense } from "react";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import { openForward } from "@/shell/requests/messages";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { closeForward, forwardRequest } from "./forward-request";

const ForwardDialog = lazyDialog(async () => (await import("./ForwardDialog")).ForwardDialog);

/** Stands once in the app: messages are forwarded from wherever they are shown. */
function ForwardDialogHost() {
  const request = useValue(forwardRequest);
  // Whether the dialog is open goes by the live request, while its content goes by this value.
  const shown = useStillShown(request);
  return (
    <Suspense>
      <ForwardDialog request={shown} open={request !== null} onOpenChange={closeForward} />
    </Suspense>
  );
}

export const brings: Brings = {
  mounts: [ForwardDialogHost],
  offers: [() => openForward.take((request) => forwardRequest.set(request))],
};
