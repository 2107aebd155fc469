/*
 * Shows switches for push messages and for the kinds of e-mail the user wants. Their positions
 * come from the settings store, so a switch moves when the store changes and not by the click
 * itself. A push change sends one flag, while an e-mail change sends the whole list of kinds,
 * which is why quick changes have to build on each other.
 */
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { useRef } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { useValue } from "@/lib/store/hooks";
import { SwitchRow } from "@/ui/controls/SettingRow";
import {
  SettingsBlock,
  SettingsPageBody,
  SettingsPanel,
  SettingsRows,
} from "@/widgets/settings-shell/SettingsBlock";

const texts = "ulmera.settings.notifications";

/**
 * The satisfies clause checks at compile time that each id has a translation, while "as const"
 * keeps the ids literal for building the key.
 */
const emailKinds = [
  { id: "mention", kind: NotificationKind.MENTION },
  { id: "missedCall", kind: NotificationKind.MISSED_CALL },
  { id: "invite", kind: NotificationKind.INVITE },
] as const satisfies readonly { id: KeyTail<`${typeof texts}.emailKinds.`>; kind: unknown }[];

/** How the user hears of what they missed. The switches show what the service has stored. */
export function NotificationSettingsSection() {
  const translate = useTranslate();
  const { stores, users } = ulmera();
  const settings = useValue(stores.settings);
  // Empty also while the settings are unknown; the e-mail switches are disabled then, so this
  // empty list is not sent as a base.
  const chosen = settings?.notifyEmailKinds ?? [];
  /** On its way: the next change builds on it, or it would undo this one. */
  const sent = useRef<readonly NotificationKind[]>(undefined);

  // After a failure nothing needs undoing, because the switch still shows the stored value.
  const setPush = (notifyPush: boolean) =>
    void users.updateSettings({ notifyPush }).catch(() => {});
  const setEmail = async (kind: NotificationKind, isOn: boolean) => {
    // Say MENTION is stored and INVITE is turned on: both are sent. If MENTION is turned off
    // before the answer, the base is that sent list and the result is INVITE alone; from the
    // stored list it would be empty.
    const kinds = new Set(sent.current ?? chosen);
    if (isOn) kinds.add(kind);
    else kinds.delete(kind);
    const notifyEmailKinds = [...kinds];
    // Set before the await, so a change made during the request already finds it.
    sent.current = notifyEmailKinds;
    await users.updateSettings({ notifyEmailKinds }).catch(() => {});
    // Compares the array itself, not its contents. An earlier request that ends late finds a newer
    // list here and leaves it; only the latest one clears it, and the store is the base again.
    if (sent.current === notifyEmailKinds) sent.current = undefined;
  };
  return (
    <SettingsPageBody
      title={translate(`${texts}.title`)}
      description={translate(`${texts}.description`)}
    >
      <SettingsPanel>
        <SwitchRow
          label={<span className="font-semibold">{translate(`${texts}.push`)}</span>}
          hint={translate(`${texts}.pushHint`)}
          checked={settings?.notifyPush ?? false}
          onCheckedChange={setPush}
          className="min-h-13"
        />
      </SettingsPanel>
      <div className="mt-4">
        <SettingsBlock title={translate(`${texts}.email`)} isCaption>
          <SettingsRows>
            {emailKinds.map(({ id, kind }) => (
              <SwitchRow
                key={id}
                label={translate(`${texts}.emailKinds.${id}`)}
                checked={chosen.includes(kind)}
                // The list is stored as a whole: without knowing it a change would lose the rest.
                disabled={!settings}
                onCheckedChange={(isOn) => void setEmail(kind, isOn)}
              />
            ))}
          </SettingsRows>
        </SettingsBlock>
      </div>
    </SettingsPageBody>
  );
}
