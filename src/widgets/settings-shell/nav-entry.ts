import type { LucideIcon } from "lucide-react";

/** One entry of the navigation, and the page that it opens. */
export type SettingsNavEntry = {
  readonly id: string;
  readonly label: string;
  readonly icon?: LucideIcon;
  /** Shown, but not to be chosen yet. */
  readonly comingSoon?: boolean;
  readonly destructive?: boolean;
  /** How many things wait there. */
  readonly badge?: number;
};

export type SettingsNavGroup = {
  readonly id: string;
  readonly label?: string;
  readonly items: readonly SettingsNavEntry[];
};
