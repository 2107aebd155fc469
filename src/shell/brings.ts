import type { ComponentType } from "react";
import type { ClientWork } from "@/client/work/client-work";
import type { Unsubscribe } from "@/lib/store/value-store";
import { type PanelLoader, panelLoaders } from "./panel-loaders";
import { type AddressDialog, registerAddressDialog } from "./routes/address-dialogs";
import { addSettingsPage, type SettingsPage } from "./settings-pages";

/**
 * What a folder of screens adds to the app. Its `entry` exports it under the name `brings`, and the
 * app finds it there: no list names it.
 */
export type Brings = {
  /** Stand once beside the columns of a signed-in user, above them where they open. */
  readonly mounts?: readonly ComponentType[];
  readonly work?: readonly ClientWork[];
  /** Dialogs that live in the address. */
  readonly dialogs?: readonly AddressDialog[];
  readonly settingsPages?: readonly SettingsPage[];
  /** By tab of the info panel beside a chat: loads what it shows. */
  readonly panelLoaders?: Readonly<Record<string, PanelLoader>>;
  /** Fills slots and takes requests: `() => hubSlot.fill(Hub)`, `() => openForward.take(ask)`. */
  readonly offers?: readonly (() => Unsubscribe)[];
};

/** Makes known what a folder brings, before the app is drawn. */
export function introduce(brings: Brings): void {
  const { dialogs = [], settingsPages = [], offers = [] } = brings;
  for (const dialog of dialogs) registerAddressDialog(dialog);
  for (const page of settingsPages) addSettingsPage(page);
  for (const [tab, load] of Object.entries(brings.panelLoaders ?? {})) panelLoaders.set(tab, load);
  for (const offer of offers) offer();
}
