/*
 * Renders two dependent switches: start with the computer, and start minimized. Mounting loads the
 * preferences into autostartPrefsStore. A flip saves both values together, and the store shows the
 * wanted state before the host has answered.
 */
import { useEffect } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { SettingsPageBody, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import { autostartPrefsStore, loadAutostartPrefs, saveAutostartPrefs } from "./autostart-prefs";

const texts = "ulmera.settings.autostart";

/** Whether the app starts with the computer. */
export function AutostartSection() {
  const translate = useTranslate();
  const prefs = useValue(autostartPrefsStore);
  // Null preferences count as both off, which also disables the second switch until the host has
  // answered.
  const { autoStart = false, startMinimized = false } = prefs ?? {};
  // The void matters: React takes what an effect returns for its cleanup, and a promise is not
  // one.
  useEffect(() => void loadAutostartPrefs(), []);
  // Starting minimized makes no sense without autostart, so turning the first switch off clears
  // both: true and true become false and false. The second can send autoStart as true because it
  // is disabled otherwise.
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <SettingsRows>
        <SwitchRow
          label={<span className="font-semibold">{translate(`${texts}.enabled`)}</span>}
          hint={translate(`${texts}.enabledHint`)}
          checked={autoStart}
          disabled={!prefs}
          onCheckedChange={(isOn) =>
            void saveAutostartPrefs({ autoStart: isOn, startMinimized: isOn && startMinimized })
          }
          className="min-h-13"
        />
        <SwitchRow
          label={<span className="font-semibold">{translate(`${texts}.minimized`)}</span>}
          hint={translate(`${texts}.minimizedHint`)}
          checked={startMinimized}
          disabled={!autoStart}
          onCheckedChange={(isOn) =>
            void saveAutostartPrefs({ autoStart: true, startMinimized: isOn })
          }
          className="min-h-13"
        />
      </SettingsRows>
    </SettingsPageBody>
  );
}
