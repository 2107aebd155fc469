/*
 * Renders a row of buttons that lead out of the app or give orders to the desktop host. The site
 * link is there for everybody, the two host commands need the desktop bridge, and the mail link
 * needs a configured address. Both commands go through one helper that doesn't wait for the call
 * and swallows its rejection, so nothing here reacts to success or failure.
 */
import { FileText, Globe, Mail, Trash2 } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { appConfig } from "@/lib/app-config";
import { hasDesktopBridge } from "@/lib/desktop";
import type { DesktopChannel } from "@/lib/desktop-channels";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { Button } from "@/ui/controls/Button";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { SettingsBlock } from "@/widgets/settings-shell/SettingsBlock";

/**
 * Confirmation texts live under another root, which is why the dialog below spells its keys in
 * full.
 */
const texts = "ulmera.settings.about";

/** The host reports its failures itself. */
const askHost = (channel: DesktopChannel) => void invokeDesktop(channel).catch(() => {});

/** Where to find more, and what lies on this computer. */
export function AboutLinks() {
  const translate = useTranslate();
  const confirm = useConfirm();
  // Without a support address the mail button is left out; the site address is used as it is.
  const { siteUrl, supportEmail } = appConfig.web;
  const dropLocalData = async () => {
    // Nothing is sent to the host until this answer arrives, and a refusal ends the function with
    // the data untouched.
    const isSure = await confirm({
      title: translate("ulmera.confirm.dropLocalData.title"),
      description: translate("ulmera.confirm.dropLocalData.description"),
      confirmLabel: translate("ulmera.confirm.dropLocalData.confirm"),
    });
    // The host empties everything and starts the app anew.
    if (isSure) askHost("drop_local_cache");
  };
  return (
    <SettingsBlock title={translate(`${texts}.linksTitle`)} isCaption>
      <div className="flex flex-wrap gap-2">
        <Button variant="outline" asChild>
          <a href={siteUrl} target="_blank" rel="noreferrer">
            <Globe />
            {translate(`${texts}.site`)}
          </a>
        </Button>
        {hasDesktopBridge && (
          <>
            <Button variant="outline" onClick={() => askHost("open_logs_folder")}>
              <FileText />
              {translate(`${texts}.openLogs`)}
            </Button>
            <Button
              variant="outline"
              onClick={() => void dropLocalData()}
              className="text-destructive-text"
            >
              <Trash2 />
              {translate(`${texts}.dropLocalData`)}
            </Button>
          </>
        )}
        {supportEmail && (
          <Button variant="outline" asChild>
            <a href={`mailto:${supportEmail}`}>
              <Mail />
              {translate(`${texts}.support`)}
            </a>
          </Button>
        )}
      </div>
    </SettingsBlock>
  );
}
