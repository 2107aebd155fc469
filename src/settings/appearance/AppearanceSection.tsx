/*
 * Puts together the page for look and sound: theme, text size, sound volume, chat list and, on a
 * Linux desktop, the window frame. It holds no state and passes no values down, so each control
 * has to read and store its own setting. What this component adds is the order, the translated
 * headings and the condition for the Linux block.
 */
import { useTranslate } from "@/i18n/i18n";
import { isLinuxDesktop } from "@/lib/desktop";
import { SettingsBlock, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import { CallDisplaySetting } from "./CallDisplaySetting";
import { ChatListPrefs } from "./ChatListPrefs";
import { LinuxFrameSetting } from "./LinuxFrameSetting";
import { TextScaleSetting } from "./TextScaleSetting";
import { ThemePicker } from "./ThemePicker";
import { UiSoundVolumeSetting } from "./UiSoundVolumeSetting";

/** How the app looks and sounds on this device. */
export function AppearanceSection() {
  const translate = useTranslate();
  // The theme picker stands without a block around it, so no heading is given to it here. The chat
  // list preferences and the call display setting share one block and one set of rows.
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
      <SettingsBlock
        title={translate("ulmera.settings.appearance.chatList.title")}
        description={translate("ulmera.settings.appearance.chatList.description")}
      >
        <SettingsRows>
          <ChatListPrefs />
          <CallDisplaySetting />
        </SettingsRows>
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
