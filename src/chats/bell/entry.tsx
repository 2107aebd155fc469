import { Suspense } from "react";
import { lazyDialog, lazyPart } from "@/shell/lazy-part";

export { NotificationBell } from "./NotificationBell";

const Panel = lazyPart(async () => (await import("./NotificationsPanel")).NotificationsPanel);

/** The notification centre beside the user's name. */
export const NotificationsPanel = (props: { onClose: () => void }) => (
  // As tall before it is loaded: it slides in only once.
  <div className="flex h-[max(15.75rem,min(29.75rem,calc(var(--app-h)*0.5+5.75rem)))] flex-col">
    <Suspense>
      <Panel {...props} />
    </Suspense>
  </div>
);

const PanelPage = lazyDialog(
  async () => (await import("./NotificationsDialog")).NotificationsDialog,
);

type DialogProps = { open: boolean; onOpenChange: (open: boolean) => void };

export const NotificationsDialog = (props: DialogProps) => (
  <Suspense>
    <PanelPage {...props} />
  </Suspense>
);
