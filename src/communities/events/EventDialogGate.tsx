import { Suspense } from "react";
import { lazyDialog } from "@/shell/lazy-part";
import type { EventDialogProps } from "./EventDialog";

const EventDialog = lazyDialog(async () => (await import("./EventDialog")).EventDialog);

/** Plans or changes an event. Its code loads with the first opening; after it the dialog stays. */
export const EventDialogGate = (props: EventDialogProps) => (
  <Suspense>
    <EventDialog {...props} />
  </Suspense>
);
