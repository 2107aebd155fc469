/*
 * Draws the block for updates from the shared updater state: a button that starts a check and a
 * line that tells how it stands. Without the desktop bridge a hint takes the place of both.
 */
import { RefreshCw } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { hasDesktopBridge } from "@/lib/desktop";
import type { UpdateState } from "@/lib/desktop-channels";
import { useValue } from "@/lib/store/hooks";
import { checkForUpdates, updaterState } from "@/shell/desktop/updates";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { SettingsBlock } from "@/widgets/settings-shell/SettingsBlock";

const texts = "ulmera.settings.about";

/**
 * Gives the last part of a text key, or null when there is nothing to tell.
 */
function statusKey({ phase, upToDate }: UpdateState) {
  if (phase === "error") return "updateError";
  if (phase === "checking") return "updateChecking";
  if (phase === "downloading") return "updateDownloading";
  if (phase === "downloaded" || phase === "installing") return "updateReady";
  // Reached only in the remaining phases, so an earlier "up to date" never hides a running check
  // or an error.
  return upToDate ? "updateUpToDate" : null;
}

/** Looks for a new version of the desktop app. The page of a browser is always the latest. */
export function UpdatesBlock() {
  const translate = useTranslate();
  const state = useValue(updaterState);
  // The percentage goes to every status text, so a state that carries none counts as 0.
  const { phase, percent = 0 } = state;
  const status = statusKey(state);
  // The status paragraph stays in place even when empty, because screen readers announce changes
  // inside a live region that already exists.
  return (
    <SettingsBlock title={translate(`${texts}.updatesTitle`)} isCaption>
      {hasDesktopBridge ? (
        <div className="flex flex-wrap items-center gap-3">
          <Button
            variant="outline"
            disabled={phase === "checking" || phase === "downloading"}
            onClick={checkForUpdates}
          >
            <RefreshCw className={cn(phase === "checking" && "animate-spin")} />
            {translate(`${texts}.checkUpdates`)}
          </Button>
          <p role="status" className="text-muted-foreground text-xs tabular-nums">
            {status && translate(`${texts}.${status}`, { percent })}
          </p>
        </div>
      ) : (
        <p className="text-muted-foreground text-sm">{translate(`${texts}.updateWebHint`)}</p>
      )}
    </SettingsBlock>
  );
}
