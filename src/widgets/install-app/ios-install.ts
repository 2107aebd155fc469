/*
 * Keeps the dialog's code behind a dynamic import, apart from its button.
 */
import { lazyDialog } from "@/shell/lazy-part";

export const IosInstall = lazyDialog(
  async () => (await import("./IosInstallDialog")).IosInstallDialog,
);
