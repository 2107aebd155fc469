import { PartPlace } from "@/shell/lazy-part";
import { LoadedPanel } from "./loaded-parts";

export { LoadedDialog as NotificationsDialog } from "./loaded-parts";
export { NotificationBell } from "./NotificationBell";

/** The notification centre beside the user's name. */
export const NotificationsPanel = (props: { onClose: () => void }) => (
  // As tall before it is loaded: it slides in only once.
  <div className="flex h-[max(15.75rem,min(29.75rem,calc(var(--app-h)*0.5+5.75rem)))] flex-col">
    <PartPlace>
      <LoadedPanel {...props} />
    </PartPlace>
  </div>
);
