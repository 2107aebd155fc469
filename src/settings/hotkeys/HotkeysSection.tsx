/*
 * Lists the actions by group with their keys, beside a switch for sharing them and a button that
 * drops all changes. Only deviations are stored: an action missing from the overrides has its
 * default keys, so a reset removes the entry. The rows report what was pressed, and each change
 * runs through one function that shows an alert if saving fails.
 */
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import {
  areHotkeysShared,
  changeHotkeys,
  type HotkeyOverrides,
  hotkeyGroups,
  hotkeyOverrides,
  shareHotkeys,
} from "@/shell/navigation/hotkeys";
import { Button } from "@/ui/controls/Button";
import { SwitchRow } from "@/ui/controls/SettingRow";
import {
  SettingsBlock,
  SettingsPageBody,
  SettingsPanel,
  SettingsRows,
} from "@/widgets/settings-shell/SettingsBlock";
import { HotkeyRow } from "./HotkeyRow";

const texts = "ulmera.settings.hotkeys";

/**
 * Builds a new object and leaves the given one as it was: { a: "X", b: "Y" } without "a" gives {
 * b: "Y" }. An id that is not in there changes nothing.
 */
const without = (overrides: HotkeyOverrides, id: string): HotkeyOverrides =>
  Object.fromEntries(Object.entries(overrides).filter(([other]) => other !== id));

/** Which keys do what. */
export function HotkeysSection() {
  const translate = useTranslate();
  // For display only. The changes to single actions pass a function that builds on the overrides
  // it is given, not on this value from the last render.
  const overrides = useValue(hotkeyOverrides);
  const isShared = useValue(areHotkeysShared);
  // While the settings are null, the sharing switch is disabled in any case. The rows are disabled
  // only if the hotkeys are shared; unshared ones can still be changed.
  const isKnown = useValue(ulmera().stores.settings) !== null;
  // One flag for the whole page: it says that the latest failure was in saving, not in which row.
  const [hasFailed, setFailed] = useState(false);
  // What is stored for all devices can only be changed by who knows it.
  const isOff = isShared && !isKnown;
  // Takes a change that is already running and only watches its end. Since it catches the
  // rejection, the callers can drop the promise it returns.
  const save = async (saving: Promise<void>) => {
    // Cleared at the start, so an old alert does not stand beside a new attempt.
    setFailed(false);
    try {
      await saving;
    } catch {
      setFailed(true);
    }
  };
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <SettingsPanel>
        <SwitchRow
          label={<span className="font-semibold">{translate(`${texts}.syncLabel`)}</span>}
          hint={translate(`${texts}.syncDescription`)}
          checked={isShared}
          disabled={!isKnown}
          onCheckedChange={(isOn) => void save(shareHotkeys(isOn))}
          className="min-h-13"
        />
      </SettingsPanel>
      {hotkeyGroups().map(({ groupKey, actions }) => (
        <div key={groupKey} className="mt-4">
          <SettingsBlock title={translate(`${texts}.groups.${groupKey}`)} isCaption>
            <SettingsRows>
              {actions.map((action) => (
                <HotkeyRow
                  key={action.id}
                  action={action}
                  override={overrides[action.id]}
                  disabled={isOff}
                  onChange={(combo) =>
                    void save(changeHotkeys((chosen) => ({ ...chosen, [action.id]: combo })))
                  }
                  onReset={() => void save(changeHotkeys((chosen) => without(chosen, action.id)))}
                />
              ))}
            </SettingsRows>
          </SettingsBlock>
        </div>
      ))}
      {hasFailed && (
        <p role="alert" className="text-destructive-text text-sm">
          {translate(`${texts}.errors.saveFailed`)}
        </p>
      )}
      <Button
        variant="outline"
        disabled={isOff || Object.keys(overrides).length === 0}
        onClick={() => void save(changeHotkeys(() => ({})))}
        className="self-end"
      >
        {translate(`${texts}.resetAll`)}
      </Button>
    </SettingsPageBody>
  );
}
