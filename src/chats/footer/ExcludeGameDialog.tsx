/*
 * Asks for confirmation before a running program is put on the list of game exclusions. The owner
 * opens it by passing a game and must set that to null in onClose. On confirmation the program's
 * path, name and icon go to addGameExclusion, and then the dialog closes; cancelling only closes
 * it.
 */
import { useTranslate } from "@/i18n/i18n";
import type { RunningGame } from "@/lib/desktop-channels";
import { addGameExclusion } from "@/shell/desktop/games";
import { Button } from "@/ui/controls/Button";
import { GameIcon } from "@/ui/controls/GameIcon";
import { DialogFooter, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useStillShown } from "@/ui/overlays/use-still-shown";

type Props = { game: RunningGame | null; onClose: () => void };

/** Asks whether a program is no longer to be taken for a game. */
export function ExcludeGameDialog({ game, onClose }: Props) {
  const t = useTranslate();
  // The content is drawn from this value and not from game, which is already null when the dialog
  // begins to close.
  const shown = useStillShown(game);
  const exclude = () => {
    // An exclusion is recorded with its path, so a program without one cannot be excluded. The
    // button is disabled under the same condition, and the path is shown as a dash.
    if (!shown?.exePath) return;
    const { exePath: path, name, iconBase64 } = shown;
    // The time is in milliseconds since the epoch. The button does not pass through onOpenChange,
    // so onClose has to be called by hand afterwards.
    addGameExclusion({ path, name, iconBase64, excludedAt: Date.now() });
    onClose();
  };
  return (
    <ResponsiveDialog open={game !== null} onOpenChange={onClose}>
      <ResponsiveDialogContent showCloseButton={false}>
        <DialogTitle className="sr-only">{t("ulmera.left.gameActivity.excludeTitle")}</DialogTitle>
        {shown && (
          <>
            <div className="flex items-center gap-3">
              <GameIcon game={shown} size="md" className="size-10 rounded-lg" />
              <span className="flex min-w-0 flex-col">
                <b className="truncate font-semibold">{shown.name}</b>
                {shown.windowTitle && (
                  <span className="truncate text-muted-foreground text-xs">
                    {shown.windowTitle}
                  </span>
                )}
              </span>
            </div>
            <div className="rounded-xl bg-tint-hover px-3.5 py-2.5">
              <p className="font-semibold text-muted-foreground text-xs">
                {t("ulmera.left.gameActivity.processPath")}
              </p>
              <p className="select-text font-mono text-[0.8125rem] [overflow-wrap:anywhere]">
                {shown.exePath || "—"}
              </p>
            </div>
          </>
        )}
        <DialogFooter>
          <Button variant="ghost" onClick={onClose}>
            {t("common.actions.cancel")}
          </Button>
          <Button variant="destructive" disabled={!shown?.exePath} onClick={exclude}>
            {t("ulmera.left.gameActivity.confirmExclude")}
          </Button>
        </DialogFooter>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
