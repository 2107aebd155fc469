/*
 * Offers a fixed row of colours for a topic and marks the one the chat has now. It keeps no choice
 * of its own: a click goes to saveGeneral, and the mark moves once the chat handed in carries the
 * new iconColor. Without the right to edit, the buttons are disabled.
 */
import { Check } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { focusRing } from "@/ui/controls/styles";
import type { GeneralProps } from "./PeerGeneralPage";
import { saveGeneral } from "./save-general";

const TOPIC_ICON_COLORS = [0x6fb9f0, 0xffd67e, 0xcb86db, 0x8eee98, 0xff93b2, 0xfb6f5f] as const;

/**
 * Without the padding a colour would lose its leading zeros: 0x00ff00 gives "ff00", which has to
 * become "#00ff00".
 */
const colorIntToHex = (colour: number): string => `#${colour.toString(16).padStart(6, "0")}`;

/** The colour of a topic without a picture. */
export function TopicColours({ chatId, chat, canEdit }: GeneralProps) {
  const translate = useTranslate();
  // Of a topic without a colour none is chosen: each of them can be.
  const current = chat?.iconColor;
  return (
    <Field disabled={!canEdit}>
      <FieldLabel>{translate("ulmera.settings.topic.fields.colorLabel")}</FieldLabel>
      <div className="flex flex-wrap gap-2.5">
        {TOPIC_ICON_COLORS.map((colour) => (
          <button
            key={colour}
            type="button"
            disabled={!canEdit}
            aria-pressed={colour === current}
            aria-label={translate("ulmera.settings.topic.fields.colorAriaLabel", {
              hex: colorIntToHex(colour),
            })}
            style={{ backgroundColor: colorIntToHex(colour) }}
            onClick={() => {
              // saveGeneral catches its own failure and tells the user, so its answer can be
              // ignored here.
              if (colour !== current) void saveGeneral(chatId, { iconColor: colour });
            }}
            className={`grid size-10 place-items-center rounded-xl text-overlay disabled:opacity-50 ${focusRing}`}
          >
            {colour === current && <Check aria-hidden="true" className="size-5 stroke-2" />}
          </button>
        ))}
      </div>
    </Field>
  );
}
