/*
 * Shows the folder that downloads go to and lets the user change or reset it; without a desktop
 * bridge only a hint appears. The folder is not stored here: the page asks the host through one of
 * three channels and shows the path that comes back. An empty answer or a failure leaves the shown
 * path alone.
 */
import { Folder, Info } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { hasDesktopBridge } from "@/lib/desktop";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { Button } from "@/ui/controls/Button";
import { PathText } from "@/ui/PathText";
import { SettingsPageBody } from "@/widgets/settings-shell/SettingsBlock";

const texts = "ulmera.settings.downloads";

/** Where saved files go. A browser decides that itself. */
export function DownloadsSection() {
  const translate = useTranslate();
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      {hasDesktopBridge ? (
        <DownloadFolder />
      ) : (
        <p className="flex gap-3 rounded-2xl p-4 text-muted-foreground text-sm inset-ring-1 inset-ring-border-strong">
          <Info aria-hidden="true" className="mt-0.5 size-4 shrink-0 stroke-2" />
          {translate(`${texts}.webHint`)}
        </p>
      )}
    </SettingsPageBody>
  );
}

/**
 * Its own component, so the request on mounting happens only where there is a bridge to ask.
 */
function DownloadFolder() {
  const translate = useTranslate();
  // Empty until the host has answered, which the row shows as "…".
  const [path, setPath] = useState("");
  // Reading, choosing and resetting differ only in the channel name, and the type admits just
  // these three.
  const ask = async (channel: `${"get" | "choose" | "reset"}_download_dir`) => {
    try {
      // With "/data" on display, an answer of null keeps "/data" and an answer of "/home" replaces
      // it.
      const answer = await invokeDesktop(channel);
      // Nothing comes back when the user chose none.
      if (answer) setPath(answer);
    } catch {
      // The folder stays; the host has reported the failure.
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once; `ask` keeps nothing
  useEffect(() => void ask("get_download_dir"), []);
  return (
    <section>
      <h4 className="mb-2 font-semibold text-sm">{translate(`${texts}.folderLabel`)}</h4>
      <p className="flex h-11 items-center gap-3 rounded-2xl bg-tint-rest px-4">
        <Folder aria-hidden="true" className="size-4 shrink-0 stroke-2 text-muted-foreground" />
        <PathText path={path || "…"} className="flex-1" />
      </p>
      <div className="mt-3 flex flex-wrap gap-2">
        <Button variant="outline" onClick={() => void ask("choose_download_dir")}>
          {translate(`${texts}.change`)}
        </Button>
        <Button variant="ghost" onClick={() => void ask("reset_download_dir")}>
          {translate(`${texts}.reset`)}
        </Button>
      </div>
    </section>
  );
}
