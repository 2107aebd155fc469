/*
 * Draws a row for each privacy rule with a choice of three audiences, and sends a choice to the
 * server settings as soon as it is made. The selected option is read from the settings store and
 * never kept here, so it moves only when the store does. The tables below tie together translation
 * keys, settings fields and enum values.
 */
import { PrivacyAudience } from "@proto/ulmera/v1/domain/user_pb";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { useValue } from "@/lib/store/hooks";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { SettingRow } from "@/ui/controls/SettingRow";
import { SettingsBlock, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";

/**
 * The order here is the order of the rows. as const keeps the names as literals, so settings can
 * be indexed by field with type checks, and satisfies holds each id to an existing translation
 * key.
 */
const PRIVACY_RULES = [
  { id: "dm", field: "privacyDm" },
  { id: "calls", field: "privacyCalls" },
  { id: "invites", field: "privacyInvites" },
  { id: "forwards", field: "privacyForwards" },
  { id: "presence", field: "privacyPresence" },
] as const satisfies readonly { id: KeyTail<"ulmera.settings.privacy.rules.">; field: string }[];

const PRIVACY_LEVELS = {
  everybody: PrivacyAudience.EVERYBODY,
  contacts: PrivacyAudience.CONTACTS,
  nobody: PrivacyAudience.NOBODY,
} as const;

type Level = keyof typeof PRIVACY_LEVELS;
/**
 * Object.keys keeps the order written above, so the options run everybody, contacts, nobody. The
 * cast restores the literal types that Object.keys loses.
 */
const levels = Object.keys(PRIVACY_LEVELS) as Level[];

/** Who may write, call and the like. */
export function PrivacyRulesSection() {
  const translate = useTranslate();
  const { stores, users } = ulmera();
  const settings = useValue(stores.settings);
  const options = levels.map((level) => ({
    value: level,
    label: translate(`ulmera.settings.privacy.levels.${level}`),
  }));
  return (
    <SettingsBlock
      title={translate("ulmera.settings.privacy.title")}
      description={translate("ulmera.settings.privacy.description")}
    >
      <SettingsRows>
        {PRIVACY_RULES.map(({ id, field }) => {
          const label = translate(`ulmera.settings.privacy.rules.${id}`);
          // Settings that aren't there yet, or lack this field, count as EVERYBODY. A stored
          // CONTACTS selects "contacts"; a value outside the three levels selects no option.
          const audience = settings?.[field] ?? PrivacyAudience.EVERYBODY;
          // The strip shows what is stored: a choice that wasn't saved is none.
          const choose = (level: Level) =>
            void users.updateSettings({ [field]: PRIVACY_LEVELS[level] }).catch(() => {});
          // Choosing nobody in the calls row sends privacyCalls alone, so the other rules aren't
          // written. An empty value names no level and is dropped before choose.
          return (
            <SettingRow
              key={id}
              label={label}
              control={
                <SegmentedControl<Level | "">
                  aria-label={label}
                  value={levels.find((level) => PRIVACY_LEVELS[level] === audience) ?? ""}
                  onChange={(level) => level && choose(level)}
                  options={options}
                  highlight="soft"
                />
              }
            />
          );
        })}
      </SettingsRows>
    </SettingsBlock>
  );
}
