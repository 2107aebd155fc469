import { useTranslate } from "@/i18n/i18n";
import { isLinuxDesktop } from "@/lib/desktop";
import { SettingsBlock } from "@/widgets/settings-shell/SettingsBlock";
import { LinuxFrameSetting } from "./LinuxFrameSetting";
import { TextScaleSetting } from "./TextScaleSetting";
import { ThemePicker } from "./ThemePicker";
import { UiSoundVolumeSetting } from "./UiSoundVolumeSetting";

/** How the app looks and sounds on this device. */
export function AppearanceSection() {
  const translate = useTranslate();
  return (
    <div className="flex flex-col gap-7">
      <ThemePicker />
      <SettingsBlock
        title={translate("ulmera.settings.appearance.textSize.title")}
        description={translate("ulmera.settings.appearance.textSize.description")}
      >
        <TextScaleSetting />
      </SettingsBlock>
      <SettingsBlock
        title={translate("ulmera.settings.appearance.soundVolume.title")}
        description={translate("ulmera.settings.appearance.soundVolume.description")}
      >
        <UiSoundVolumeSetting />
      </SettingsBlock>
      {isLinuxDesktop && (
        <SettingsBlock
          title={translate("ulmera.settings.appearance.platform.title")}
          description={translate("ulmera.settings.appearance.platform.description")}
        >
          <LinuxFrameSetting />
        </SettingsBlock>
      )}
    </div>
  );
}
