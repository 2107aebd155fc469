import { Suspense } from "react";
import type { ClientWork } from "@/client/tasks/client-work";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import {
  isSettingsOpenAtom,
  setSettingsOpen,
  settingsCategoryAtom,
} from "@/shell/navigation/navigation-state";
import { LateSpinner } from "@/ui/controls/Spinner";

const AppSettingsDialog = lazyDialog(
  async () => (await import("./AppSettingsDialog")).AppSettingsDialog,
);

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
    if (isOpen) bots.ensureLoaded();
  });

export const brings: Brings = {
  mounts: [SettingsMount],
  work: [loadBotsForSettings],
};
