import type { ComponentType } from "react";
import type { ClientWork } from "@/client/tasks/client-work";
import type { Unsubscribe } from "@/lib/store/value-store";
import { addAboveRoutes } from "./above-routes";
import { addChatSettingsPage, type ChatSettingsPage } from "./chat-settings-pages";
import { addInfoTab, type InfoTab } from "./info-tabs";
import { type AddressDialog, registerAddressDialog } from "./routes/address-dialogs";
import { addSettingsPage, type SettingsPage } from "./settings-pages";

/**
 * What a folder of screens adds to the app. A file `brings` exports it under that name, and the app
 * finds it: no list names it.
 */
export type Brings = {
  /** Stand once beside the columns of a signed-in user, above them where they open. */
  readonly mounts?: readonly ComponentType[];
  /** Stand once above all pages, whether somebody is signed in or not. */
  readonly aboveRoutes?: readonly ComponentType[];
  readonly work?: readonly ClientWork[];
  /** Dialogs that live in the address. */
  readonly dialogs?: readonly AddressDialog[];
  readonly settingsPages?: readonly SettingsPage[];
  /** Tabs of what belongs to a chat, in the panel beside it. */
  readonly infoTabs?: readonly InfoTab[];
  /** Pages of what can be set about a chat. */
  readonly chatSettingsPages?: readonly ChatSettingsPage[];
  /** Fills slots and takes requests: `() => hubSlot.fill(Hub)`, `() => openForward.take(ask)`. */
  readonly offers?: readonly (() => Unsubscribe)[];
};

/**
 * What a folder of `messages` adds with the first open chat, too late for anything else: exported as
 * `brings` by a file `chat-brings`.
 */
export type ChatBrings = Pick<Brings, "mounts" | "offers">;

/** Makes known what a folder brings, before the app is drawn. */
export function introduce(brings: Brings): void {
  const { dialogs = [], settingsPages = [], offers = [] } = brings;
  for (const dialog of dialogs) registerAddressDialog(dialog);
  for (const page of settingsPages) addSettingsPage(page);
  for (const part of brings.aboveRoutes ?? []) addAboveRoutes(part);
  for (const tab of brings.infoTabs ?? []) addInfoTab(tab);
  for (const page of brings.chatSettingsPages ?? []) addChatSettingsPage(page);
  for (const offer of offers) offer();
}
