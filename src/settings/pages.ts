import { LogOut, Palette } from "lucide-react";
import type { ComponentType } from "react";
import type { KeyTail } from "@/i18n/keys";
import { AppearanceSection } from "./appearance/AppearanceSection";
import type { SettingsNavEntry } from "./shell/nav-entry";

/** The pages by their names in the address. Whoever knows the name may open one that isn't listed. */
export const SETTINGS_PAGES: ReadonlyMap<string, ComponentType> = new Map([
  ["appearance", AppearanceSection],
]);

type Entry = Omit<SettingsNavEntry, "label"> & { label: KeyTail<"ulmera.settings.nav."> };
type Group = { id: string; label?: KeyTail<"ulmera.settings.nav.">; items: readonly Entry[] };

/** What the settings list, in its order. */
export const settingsList: readonly Group[] = [
  {
    id: "app",
    label: "appSettings",
    items: [{ id: "appearance", label: "appearance", icon: Palette }],
  },
  {
    id: "system",
    items: [{ id: "logout", label: "signOut", icon: LogOut, destructive: true }],
  },
];
