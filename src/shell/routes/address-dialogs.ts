import type { Readable } from "@/lib/store/value-store";
import { historyLayers } from "@/ui/history/history-layers";
import { isCompactWindow } from "@/ui/overlays/window-size-class";

/** The order in which dialogs stand in the address; those that it doesn't name follow. */
const placesInAddress: readonly string[] = [
  "settings",
  "edit",
  "new",
  "profile",
  "event",
  "news",
  "newsList",
  "notifications",
  "join",
];

/**
 * A dialog that lives in the address: it survives a reload, Back closes it, and a link may open it.
 * The address has `?key=value`, or `?key` for an empty value.
 */
export type AddressDialog = {
  /** Its name in the address. */
  key: string;
  /** What `read` looks at: the address follows its changes. */
  state: Pick<Readable<unknown>, "listen">;
  /** What the address says about the open dialog; null while it is closed. */
  read(): string | null;
  /**
   * Shows what the address says, which isn't what `read` gives. The value may be anything that
   * somebody wrote into a link; one that means nothing closes the dialog.
   */
  apply(value: string): void;
  close(): void;
  /** The value is a page of the dialog: another page is no step for Back. */
  hasPages?: boolean;
  /** What it was for is done when it closes: Back never leads to it again. */
  isPassing?: boolean;
  /** It leaves the chat in sight, in a window that is wide enough. */
  isBesideChat?: boolean;
};

const dialogs = new Map<string, AddressDialog>();

/** A room adds its dialogs while its code loads, before the app is drawn. */
export function registerAddressDialog(dialog: AddressDialog): void {
  dialogs.set(dialog.key, dialog);
}

/** The names of all dialogs that the address may hold, also of those that aren't there yet. */
export const addressDialogKeys = (): readonly string[] => [
  ...new Set([...placesInAddress, ...dialogs.keys()]),
];

/** All that are there, in the order of the address. */
export const addressDialogs = (): readonly AddressDialog[] =>
  addressDialogKeys().flatMap((key) => dialogs.get(key) ?? []);

/** Opens a dialog by its name, for those who can't know the room that it belongs to. */
export const openAddressDialog = (key: string, value = ""): void => dialogs.get(key)?.apply(value);

/** Whoever follows something to a chat gets to see it: what is open over the chat closes. */
export function uncoverChat(): void {
  historyLayers.leadElsewhere();
  for (const { isBesideChat, read, close } of addressDialogs()) {
    const isInSight = isBesideChat && !isCompactWindow();
    if (!isInSight && read() !== null) close();
  }
}
