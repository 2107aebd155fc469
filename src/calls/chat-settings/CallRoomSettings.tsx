import { useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { pageLog } from "@/telemetry/page-log";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { SettingsBlock, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";

const texts = "ulmera.calls.roomSettings";

type Props = {
  callId: string;
  disabled?: boolean;
  /** Without a heading and a ground of its own, in the popover of a running call. */
  compact?: boolean;
};

/** Who can join the call of a chat, and what can be heard there. */
export function CallRoomSettings({ callId, disabled = false, compact = false }: Props) {
  const translate = useTranslate();
  const call = useRow(ulmera().stores.calls, callId);
  const update = async (
    what: "guests" | "sounds",
    changes: { guestsAllowed?: boolean; allowPersonalSounds?: boolean },
  ) => {
    try {
      await ulmera().calls.updateCall(callId, changes);
    } catch (error) {
      pageLog("web", "error", `[callSettings] ${what} failed`, { error: String(error) });
    }
  };
  const rows = (
    <>
      <RoomSettingRow
        label={translate(`${texts}.guestsAllowed`)}
        hint={translate(`${texts}.guestsAllowedHint`)}
        value={call?.guestsAllowed ?? false}
        disabled={disabled}
        onToggle={(guestsAllowed) => update("guests", { guestsAllowed })}
      />
      <RoomSettingRow
        label={translate(`${texts}.personalSounds`)}
        hint={translate(`${texts}.personalSoundsHint`)}
        value={call?.allowPersonalSounds ?? false}
        disabled={disabled}
        onToggle={(allowPersonalSounds) => update("sounds", { allowPersonalSounds })}
      />
    </>
  );
  if (compact) return <div className="px-2.5">{rows}</div>;
  return (
    <SettingsBlock
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <SettingsRows>{rows}</SettingsRows>
    </SettingsBlock>
  );
}

type RowProps = {
  label: string;
  hint: string;
  value: boolean;
  disabled: boolean;
  /** Over when the change is stored, or refused. */
  onToggle: (value: boolean) => Promise<void>;
};

/** Switches at once, and back when the service refuses. */
function RoomSettingRow({ label, hint, value, disabled, onToggle }: RowProps) {
  const [wish, setWish] = useState<boolean | null>(null);
  const toggles = useRef(0);
  const toggle = async (wanted: boolean) => {
    const own = ++toggles.current;
    setWish(wanted);
    await onToggle(wanted);
    // The answer to an older wish says nothing about a newer one.
    if (own === toggles.current) setWish(null);
  };
  return (
    <SwitchRow
      label={<span className="font-semibold">{label}</span>}
      hint={hint}
      checked={wish ?? value}
      disabled={disabled}
      onCheckedChange={(wanted) => void toggle(wanted)}
    />
  );
}
