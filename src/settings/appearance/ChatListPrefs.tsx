/*
 * Renders the folder layout choice and two switches for the archive and the contacts folder. The
 * values come together from folderUiPrefs, and each control writes through its own setter. While
 * there is no client, or its settings store is still empty, all three controls are disabled.
 */
import { ulmeraOrNull } from "@/client/current-client";
import {
  folderUiPrefs,
  setArchiveHidden,
  setContactsHidden,
  setFolderLayout,
} from "@/derived/chats/folder-prefs";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { SettingRow, SwitchRow } from "@/ui/controls/SettingRow";

/** Where the folders stand, and which of them the app adds. */
export function ChatListPrefs() {
  const translate = useTranslate();
  // The preferences say what is hidden, but the switches ask what is shown, so value and callback
  // are both negated. With archiveHidden true the switch is off, and turning it on calls
  // setArchiveHidden(false). Negating one side alone would make the switch write back the state it
  // already shows.
  const { layout, archiveHidden, contactsHidden } = useValue(folderUiPrefs);
  // Until it is known what the user chose there is nothing to change.
  const disabled = useDerived(() => !ulmeraOrNull()?.stores.settings.get(), []);
  const foldersLabel = translate("ulmera.settings.appearance.chatList.foldersLayout");
  return (
    <>
      <SettingRow
        label={foldersLabel}
        control={
          <SegmentedControl
            aria-label={foldersLabel}
            value={layout}
            onChange={setFolderLayout}
            disabled={disabled}
            options={[
              { value: "top", label: translate("ulmera.settings.appearance.chatList.layoutTop") },
              { value: "left", label: translate("ulmera.settings.appearance.chatList.layoutLeft") },
            ]}
          />
        }
      />
      <SwitchRow
        label={translate("ulmera.settings.appearance.chatList.showArchive")}
        checked={!archiveHidden}
        disabled={disabled}
        onCheckedChange={(isShown) => setArchiveHidden(!isShown)}
      />
      <SwitchRow
        label={translate("ulmera.settings.appearance.chatList.showContacts")}
        checked={!contactsHidden}
        disabled={disabled}
        onCheckedChange={(isShown) => setContactsHidden(!isShown)}
      />
    </>
  );
}
