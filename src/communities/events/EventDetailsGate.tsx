import { Suspense } from "react";
import { lazyDialog } from "@/shell/lazy-part";
import type { EventDetailsDialogProps } from "./EventDetailsDialog";

const EventDetailsDialog = lazyDialog(
  async () => (await import("./EventDetailsDialog")).EventDetailsDialog,
);

/** The details of an event, loaded when the first one is opened. */
export const EventDetailsGate = (props: EventDetailsDialogProps) => (
  <Suspense>
    <EventDetailsDialog {...props} />
  </Suspense>
);
