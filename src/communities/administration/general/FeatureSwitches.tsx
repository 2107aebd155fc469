import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useTranslate } from "@/i18n/i18n";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { SettingsBlock, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import type { GeneralProps } from "./PeerGeneralPage";
import { saveGeneral } from "./save-general";

type Feature = {
  readonly id: "signatures" | "tabs" | "closed" | "hidden";
  readonly field: "signatures" | "tabs" | "isClosed" | "isHidden";
};

const featuresOf: { readonly [Kind in ChatKind]?: readonly Feature[] } = {
  [ChatKind.CHANNEL]: [{ id: "signatures", field: "signatures" }],
  [ChatKind.FORUM]: [{ id: "tabs", field: "tabs" }],
  [ChatKind.TOPIC]: [
    { id: "closed", field: "isClosed" },
    { id: "hidden", field: "isHidden" },
  ],
};

const texts = "ulmera.settings.peer.features";

/** What only chats of one kind can do. The switches show what is stored. */
export function FeatureSwitches({ chatId, chat, canEdit }: GeneralProps) {
  const translate = useTranslate();
  const features = chat && featuresOf[chat.kind];
  if (!features) return null;
  return (
    <SettingsBlock title={translate(`${texts}.title`)}>
      <SettingsRows>
        {features.map(({ id, field }) => (
          <SwitchRow
            key={id}
            label={translate(`${texts}.${id}`)}
            hint={translate(`${texts}.${id}Hint`)}
            checked={chat[field]}
            disabled={!canEdit}
            onCheckedChange={(isOn) => void saveGeneral(chatId, { [field]: isOn })}
          />
        ))}
      </SettingsRows>
    </SettingsBlock>
  );
}
