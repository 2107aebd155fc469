import type { ClientWork } from "@/client/work/client-work";
import { isSettingsOpenAtom } from "@/shell/navigation/navigation-state";

/** The settings list the user's bots. */
export const watchBotsOnSettingsOpen: ClientWork = ({ bots }) =>
  isSettingsOpenAtom.subscribe((isOpen) => {
    if (isOpen) bots.ensureLoaded();
  });
