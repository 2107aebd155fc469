/*
 * Turns the shared `updaterState` into a single line of text with the actions that suit the phase,
 * and a progress bar while downloading. The component holds no state: its buttons call the
 * updater's functions, and a changed phase comes back through the store. A phase without a branch
 * here leaves the text empty.
 */
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import {
  checkForUpdates,
  openReleaseNotes,
  requestUpdateRestart,
  updaterState,
} from "@/shell/desktop/updates";
import { Button } from "@/ui/controls/Button";
import { Progress } from "@/ui/controls/Progress";
import { Spinner } from "@/ui/controls/Spinner";

/** How far the app is with its next version, above the user's own line in the left column. */
export function UpdateStatusStrip() {
  const translate = useTranslate();
  // The defaults cover states that carry no version or percentage yet, so a download without a
  // figure starts at 0%.
  const { phase, version = "", releaseNotes, percent = 0 } = useValue(updaterState);
  // Includes `installing` so that the restart button stays in place, disabled, instead of
  // vanishing after the click.
  const isReady = phase === "downloaded" || phase === "installing";
  // The figure is rounded while the bar gets the exact value: 41.6 reads 42%. The notes link
  // depends only on there being notes, not on the phase.
  return (
    <div className="border-border border-b px-3.5 py-1.5 text-sm">
      <div className="flex min-h-8 items-center gap-3">
        {phase === "checking" && <Spinner className="size-4" />}
        <span className="min-w-0 flex-1 truncate">
          {phase === "checking" && translate("ulmera.app.update.checking")}
          {phase === "downloading" && translate("ulmera.app.update.downloading", { version })}
          {phase === "installing" && translate("ulmera.app.update.installing")}
          {phase === "error" && (
            <span className="text-destructive-text">{translate("ulmera.app.update.failed")}</span>
          )}
          {phase === "downloaded" && (
            <>
              {translate("ulmera.app.update.newVersionLabel")}: <b>{version}</b>
            </>
          )}
        </span>
        {phase === "downloading" && <b className="tabular-nums">{Math.round(percent)}%</b>}
        {releaseNotes && (
          <Button
            variant="link"
            className="text-xs"
            onClick={() => openReleaseNotes(version, releaseNotes)}
          >
            {translate("ulmera.app.update.releaseNotes")}
          </Button>
        )}
        {isReady && (
          <Button size="xs" disabled={phase === "installing"} onClick={requestUpdateRestart}>
            {translate("ulmera.app.update.restart")}
          </Button>
        )}
        {phase === "error" && (
          <Button variant="link" className="text-xs" onClick={checkForUpdates}>
            {translate("ulmera.app.update.retry")}
          </Button>
        )}
      </div>
      {phase === "downloading" && <Progress value={percent} className="mb-1.5" />}
    </div>
  );
}
