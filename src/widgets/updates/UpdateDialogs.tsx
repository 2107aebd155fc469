import { useEffect } from "react";
import { useValue } from "@/lib/store/hooks";
import {
  checkVersionChangeOnce,
  closeReleaseNotes,
  closeUpdateInstallPrompt,
  releaseNotesDialog,
  updateInstallPromptOpen,
  updaterState,
} from "@/shell/desktop/updates";
import { lazyDialog } from "@/shell/lazy-part";
import { OverlayLevelContext, overlayLevels } from "@/ui/overlays/overlay-level";

const UpdateInstallDialog = lazyDialog(
  async () => (await import("./UpdateInstallDialog")).UpdateInstallDialog,
);
const ReleaseNotesDialog = lazyDialog(
  async () => (await import("./ReleaseNotesDialog")).ReleaseNotesDialog,
);

const closeUnlessInstalling = () => {
  if (updaterState.get().phase !== "installing") closeUpdateInstallPrompt();
};

/** Asks before the app closes for its next version, and tells what is new in one. */
export function UpdateDialogs() {
  useEffect(checkVersionChangeOnce, []);
  return (
    // They are asked for from a toast, which lies above whatever is open.
    <OverlayLevelContext value={overlayLevels.picker}>
      <UpdateInstallDialog
        open={useValue(updateInstallPromptOpen)}
        onOpenChange={closeUnlessInstalling}
      />
      <ReleaseNotesDialog
        open={useValue(releaseNotesDialog) !== null}
        onOpenChange={closeReleaseNotes}
      />
    </OverlayLevelContext>
  );
}
