/*
 * Adds the notifications page to the settings group "app"; its section is fetched by a dynamic
 * import handed to lazyPart.
 */
import { Bell } from "lucide-react";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";

export const brings: Brings = {
  settingsPages: [
    {
      id: "notifications",
      group: "app",
      label: "notifications",
      icon: Bell,
      Page: lazyPart(
        async () => (await import("./NotificationSettingsSection")).NotificationSettingsSection,
      ),
    },
  ],
};
