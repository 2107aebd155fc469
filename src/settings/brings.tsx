/*
 * Mounts the settings dialog and adds the client work that goes with it. Two navigation atoms say
 * whether the dialog is open and at which category, so whoever sets them controls it. Its code is
 * loaded lazily, together with that of the page it opens at, and a spinner shows if it is open
 * before that is done.
 */
import { Suspense } from "react";
import type { ClientWork } from "@/client/tasks/client-work";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import {
  isSettingsOpenAtom,
  setSettingsOpen,
  settingsCategoryAtom,
} from "@/shell/navigation/navigation-state";
import { settingsPages } from "@/shell/settings-pages";
import { LateSpinner } from "@/ui/controls/Spinner";
import { firstPage } from "./first-page";

const AppSettingsDialog = lazyDialog(async () => {
  // Comes with the page that it opens at; where that one is drawn a failure is told.
  const category = settingsCategoryAtom.get() ?? firstPage;
  const page = settingsPages.get().find(({ id }) => id === category)?.Page;
  // Started without waiting, so the page and the dialog load side by side. The catch keeps a
  // failing page from failing the dialog too.
  const inside = page?.load?.().catch(() => {});
  const { AppSettingsDialog } = await import("./AppSettingsDialog");
  // Holds the dialog back until its page is there; with no matching page this is undefined and
  // passes straight on.
  await inside;
  return AppSettingsDialog;
});

const loading = (
  <LateSpinner className="pointer-events-none fixed inset-0 z-(--level-popup) m-auto size-8" />
);

/** The settings of the application. */
function SettingsMount() {
  const isOpen = useValue(isSettingsOpenAtom);
  const category = useValue(settingsCategoryAtom);
  return (
    <Suspense fallback={isOpen && loading}>
      <AppSettingsDialog open={isOpen} onOpenChange={setSettingsOpen} initialCategory={category} />
    </Suspense>
  );
}

/** The settings list the user's bots. */
const loadBotsForSettings: ClientWork = ({ bots }) =>
  isSettingsOpenAtom.subscribe((isOpen) => {
    // Asked for on opening only; a change to closed does nothing.
    if (isOpen) bots.ensureLoaded();
  });

export const brings: Brings = {
  mounts: [SettingsMount],
  work: [loadBotsForSettings, loadAhead(AppSettingsDialog)],
};
