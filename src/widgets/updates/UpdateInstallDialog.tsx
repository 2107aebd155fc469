/*
 * Shows one of three views in the install dialog, chosen by the phase in the shared
 * `updaterState`: a question, a spinner or a failure message. Confirming in the question either
 * calls `installUpdate` or, with the mock enabled, plays the installation through with a timer.
 * Views switch because the phase in the store changes, not through local state. Opening and
 * closing are up to the parent and `closeUpdateInstallPrompt`.
 */
import { Phone, TriangleAlert } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import {
  MOCK_INSTALL_DELAY_MS,
  patchUpdateMock,
  updateMockStore,
} from "@/shell/desktop/update-mock";
import {
  closeUpdateInstallPrompt,
  installUpdate,
  openReleaseNotes,
  receiveUpdateState,
  showUpdatedToast,
  updaterState,
} from "@/shell/desktop/updates";
import { reloadHold } from "@/shell/reload-hold";
import { Button } from "@/ui/controls/Button";
import { Spinner } from "@/ui/controls/Spinner";
import { Dialog, DialogContent } from "@/ui/overlays/Dialog";
import {
  DialogBody,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "@/ui/overlays/DialogParts";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

/** Asks before the app closes for its next version. */
export function UpdateInstallDialog(props: Props) {
  // Phases other than `installing` and `error` fall to the question, whose confirm button then
  // checks for `downloaded` itself.
  const { phase } = useValue(updaterState);
  return (
    <Dialog {...props}>
      <DialogContent showCloseButton={false} className="max-w-md">
        {phase === "installing" ? <Installing /> : phase === "error" ? <Failed /> : <Question />}
      </DialogContent>
    </Dialog>
  );
}

/**
 * With the mock enabled `installUpdate` is not called; only the store, the prompt and the toast
 * change.
 */
function confirmInstall(): void {
  if (!updateMockStore.get().enabled) {
    installUpdate();
    return;
  }
  // Read before the phase changes and kept by the timer's closure, so the toast names the version
  // that was confirmed.
  const state = updaterState.get();
  // Spreading the old state keeps the version, which the spinner view shows in its title.
  receiveUpdateState({ ...state, phase: "installing" });
  // When the delay is over, the prompt closes and the mock is switched off before the toast
  // appears.
  setTimeout(() => {
    closeUpdateInstallPrompt();
    patchUpdateMock({ enabled: false });
    showUpdatedToast(state.version ?? "", state.releaseNotes ?? "");
  }, MOCK_INSTALL_DELAY_MS);
}

/**
 * Offers no button, and `UpdateDialogs` ignores attempts to dismiss the dialog in this phase, so
 * the user cannot leave it from here.
 */
function Installing() {
  const translate = useTranslate();
  const { version = "" } = useValue(updaterState);
  return (
    <div className="grid justify-items-center gap-1.5 p-6 text-center">
      <Spinner className="mb-3 size-7 text-primary-text" />
      <DialogTitle>
        {translate("ulmera.app.update.install.installingTitle", { version })}
      </DialogTitle>
      <DialogDescription className="max-w-60 text-balance">
        {translate("ulmera.app.update.install.installingHint")}
      </DialogDescription>
    </div>
  );
}

/**
 * Can only be closed; trying again is offered by `UpdateStatusStrip` in the same phase.
 */
function Failed() {
  const translate = useTranslate();
  return (
    <>
      <DialogHeader>
        <DialogTitle>{translate("ulmera.app.update.install.failedTitle")}</DialogTitle>
        <DialogDescription>{translate("ulmera.app.update.install.failedHint")}</DialogDescription>
      </DialogHeader>
      <DialogFooter>
        <Button variant="secondary" onClick={closeUpdateInstallPrompt}>
          {translate("ulmera.app.update.install.close")}
        </Button>
      </DialogFooter>
    </>
  );
}

/**
 * A hold adds a warning but does not disable confirming; only a phase other than `downloaded`
 * does. The link to the notes is left out when there are none.
 */
function Question() {
  const translate = useTranslate();
  const { phase, version = "", releaseNotes } = useValue(updaterState);
  const hold = useValue(reloadHold);
  // Any hold other than `call` gets the triangle, and further down the `unsaved` text, so a new
  // kind of hold would be announced as unsaved work.
  const HoldIcon = hold === "call" ? Phone : TriangleAlert;
  return (
    <>
      <DialogHeader>
        <DialogTitle>{translate("ulmera.app.update.install.title", { version })}</DialogTitle>
        <DialogDescription>
          {translate("ulmera.app.update.install.description")}{" "}
          {releaseNotes && (
            <Button variant="link" onClick={() => openReleaseNotes(version, releaseNotes)}>
              {translate("ulmera.app.update.install.whatsNew")}
            </Button>
          )}
        </DialogDescription>
      </DialogHeader>
      {hold && (
        <DialogBody>
          <p className="flex items-center gap-2.5 rounded-xl bg-warning/20 px-3.5 py-2.5 text-sm text-warning-text">
            <HoldIcon className="size-4 shrink-0" />
            {translate(`ulmera.app.update.install.${hold === "call" ? "inCall" : "unsaved"}`)}
          </p>
        </DialogBody>
      )}
      <DialogFooter>
        <Button variant="ghost" onClick={closeUpdateInstallPrompt}>
          {translate("ulmera.app.update.install.later")}
        </Button>
        <Button disabled={phase !== "downloaded"} onClick={confirmInstall}>
          {translate("ulmera.app.update.install.confirm")}
        </Button>
      </DialogFooter>
    </>
  );
}
