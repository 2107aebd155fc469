/*
 * Shows the switch for telemetry consent, bound to the stored consent: the switch hands its new
 * state to setTelemetryConsent and is drawn from telemetryConsent. Below it a hint with a restart
 * button appears while consent is given but telemetry isn't running.
 */
import { useTranslate } from "@/i18n/i18n";
import { appConfig } from "@/lib/app-config";
import { useValue } from "@/lib/store/hooks";
import { appTelemetry, relaunchApp, setTelemetryConsent } from "@/telemetry/app-telemetry";
import { telemetryConsent } from "@/telemetry/consent";
import { Button } from "@/ui/controls/Button";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { SettingsPanel } from "@/widgets/settings-shell/SettingsBlock";

const texts = "ulmera.settings.privacy.telemetry";

/** Whether the app may report how it works. */
export function TelemetryConsentSection() {
  const translate = useTranslate();
  const isAllowed = useValue(telemetryConsent);
  // All three must hold: with consent withdrawn, telemetry disabled in the config or telemetry
  // already active, no hint is shown. active() is a plain call and not a subscription, so it is
  // read again only when this component renders.
  const waitsForRestart = isAllowed && appConfig.telemetry.enabled && !appTelemetry.active();
  return (
    <section>
      <SettingsPanel>
        <SwitchRow
          label={<span className="font-semibold">{translate(`${texts}.title`)}</span>}
          hint={translate(`${texts}.description`)}
          checked={isAllowed}
          onCheckedChange={(isOn) => void setTelemetryConsent(isOn)}
          className="py-3"
        />
      </SettingsPanel>
      {waitsForRestart && (
        <p className="mt-2 flex flex-wrap items-center gap-x-3 gap-y-1 px-4 text-muted-foreground text-xs">
          {translate(`${texts}.restartHint`)}
          <Button variant="link" size="xs" onClick={relaunchApp}>
            {translate(`${texts}.restart`)}
          </Button>
        </p>
      )}
    </section>
  );
}
