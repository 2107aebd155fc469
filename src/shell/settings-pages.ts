import type { LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import type { KeyTail } from "@/i18n/keys";
import { derived } from "@/lib/store/derived";
import { type Unsubscribe, ValueStore } from "@/lib/store/value-store";

/** Where the list of settings has them, in its order; pages that it doesn't name follow. */
const places = {
  account: ["security", "privacy", "bots"],
  app: [
    "notifications",
    "appearance",
    "soundboard",
    "appDetection",
    "folders",
    "downloads",
    "hotkeys",
    "autostart",
  ],
  system: ["about"],
} as const;

export type SettingsGroup = keyof typeof places;

/** A page of the settings, which any room may bring. */
export type SettingsPage = {
  /** Its name in the address too. */
  readonly id: string;
  readonly group: SettingsGroup;
  readonly label: KeyTail<"ulmera.settings.nav.">;
  readonly icon: LucideIcon;
  /** Drawn in the dialog; loaded on first use when it is a `lazyPart`. */
  readonly Page: ComponentType & { load?(): Promise<unknown> };
  /** Whether the list names it, worked out from stores; whoever knows the name opens it anyway. */
  readonly isListed?: () => boolean;
};

export const settingsPages = new ValueStore<readonly SettingsPage[]>([]);

/** What the settings list, in its order. */
export const listedPages = derived(() =>
  settingsPages.get().filter(({ isListed }) => isListed?.() ?? true),
);

const placeOf = ({ id, group }: SettingsPage): number => {
  const place = (places[group] as readonly string[]).indexOf(id);
  return place < 0 ? places[group].length : place;
};

export function addSettingsPage(page: SettingsPage): Unsubscribe {
  const others = settingsPages.get().filter(({ id }) => id !== page.id);
  settingsPages.set([...others, page].sort((a, b) => placeOf(a) - placeOf(b)));
  return () => settingsPages.set(settingsPages.get().filter((other) => other !== page));
}
