/*
 * Renders one settings row in which a segmented control picks the compact or the expanded call
 * preview. The row keeps no state of its own: the shown value is read from callPreviewMode, and a
 * pick goes straight to setCallPreviewMode.
 */
import { callPreviewMode, setCallPreviewMode } from "@/derived/calls/call-preview-mode";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { SettingRow } from "@/ui/controls/SettingRow";

/** How much the chat list shows of a running call. */
export function CallDisplaySetting() {
  const translate = useTranslate();
  // Used twice, so the visible text of the row and the accessible name of the control can't
  // differ.
  const label = translate("ulmera.settings.appearance.callDisplay.title");
  return (
    <SettingRow
      label={label}
      control={
        <SegmentedControl
          aria-label={label}
          value={useValue(callPreviewMode)}
          onChange={setCallPreviewMode}
          options={[
            {
              value: "compact",
              label: translate("ulmera.settings.appearance.callDisplay.compact"),
            },
            {
              value: "expanded",
              label: translate("ulmera.settings.appearance.callDisplay.expanded"),
            },
          ]}
        />
      }
    />
  );
}
