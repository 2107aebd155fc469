/*
 * Renders the switch for the native title bar on Linux. Mounting asks the host for the preference,
 * the answer lands in linuxNativeFrameStore, and the switch follows that store.
 */
import { useEffect } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { SettingsPanel } from "@/widgets/settings-shell/SettingsBlock";
import { linuxNativeFrameStore, loadLinuxFramePref, setLinuxNativeFrame } from "./linux-frame";

/** Who draws the title bar on Linux: the window manager or the app. */
export function LinuxFrameSetting() {
  const translate = useTranslate();
  // Null means no answer yet: the switch then shows on but is disabled.
  const isNative = useValue(linuxNativeFrameStore);
  useEffect(() => {
    // The promise can be dropped because loadLinuxFramePref catches a failed request itself.
    void loadLinuxFramePref();
  }, []);
  return (
    <SettingsPanel>
      <SwitchRow
        label={translate("ulmera.settings.appearance.platform.nativeFrame")}
        hint={translate("ulmera.settings.appearance.platform.nativeFrameHint")}
        checked={isNative ?? true}
        disabled={isNative === null}
        onCheckedChange={(isOn) => void setLinuxNativeFrame(isOn)}
      />
    </SettingsPanel>
  );
}
