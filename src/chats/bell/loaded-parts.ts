/*
 * Keeps the panel and the dialog in separately loaded modules, and makes the work that loads both
 * ahead of use.
 */
import { lazyDialog, lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";

export const LoadedPanel = lazyPart(
  async () => (await import("./NotificationsPanel")).NotificationsPanel,
);
export const LoadedDialog = lazyDialog(
  async () => (await import("./NotificationsDialog")).NotificationsDialog,
);

export const prepareCentre = loadAhead(LoadedPanel, LoadedDialog);
