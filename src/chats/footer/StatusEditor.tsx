/*
 * Renders the body of the status popover: a button for each presence option, then the line for the
 * custom status. The two halves save by different routes. A click on a presence goes straight to
 * the client, while emoji and text go into the StatusDraft that the caller owns and are read back
 * from its `draft` store. The marked button follows `me` rather than the click, so the mark moves
 * when a changed `me` comes in.
 */
import type { PresenceMode, User } from "@proto/ulmera/v1/domain/user_pb";
import { Check } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { menuCaption, popupRow } from "@/ui/menus/styles";
import { toastError } from "@/ui/overlays/toast-error";
import { CustomStatusLine } from "@/widgets/custom-status/CustomStatusLine";
import type { StatusDraft } from "@/widgets/custom-status/status-draft";
import { PRESENCE_OPTIONS, presenceOptionOf } from "./presence-options";

/**
 * Nobody waits for the result: success shows through `me`, failure as a toast. No choice is kept
 * locally, so there is nothing to roll back.
 */
function setPresence(mode: PresenceMode): void {
  ulmera()
    .users.setPresence(mode)
    .catch((error) => toastError("ulmera.left.statusPopover.failed", error));
}

type Props = { me: User | undefined; status: StatusDraft };

/** Whether the user is there for others, and what they are doing. */
export function StatusEditor({ me, status }: Props) {
  const t = useTranslate();
  // Compared by identity below, which works because this is an element of PRESENCE_OPTIONS itself.
  // Without a user it is the first option, "active".
  const current = presenceOptionOf(me);
  return (
    <>
      <h3 className={menuCaption}>{t("ulmera.left.statusPopover.presenceTitle")}</h3>
      {PRESENCE_OPTIONS.map((option) => (
        <button
          key={option.id}
          type="button"
          aria-pressed={option === current}
          onClick={() => setPresence(option.mode)}
          className={cn(
            popupRow,
            focusRing,
            "w-full text-left hover:bg-tint-hover aria-pressed:bg-tint-pressed in-data-sheet:min-h-12 in-data-sheet:aria-pressed:bg-transparent in-data-sheet:text-base",
          )}
        >
          <span className={cn("size-2.5 shrink-0 rounded-full", option.dot)} />
          <span className="flex-1">
            {t(`ulmera.settings.profile.status.presence.${option.id}`)}
          </span>
          {option === current && <Check aria-hidden="true" className="text-primary-text" />}
        </button>
      ))}
      <h3 className={menuCaption}>{t("ulmera.left.statusPopover.customTitle")}</h3>
      <div className="px-1 pt-0.5 pb-1">
        <CustomStatusLine
          {...useValue(status.draft)}
          onEmoji={(emoji) => status.setEmoji(emoji)}
          onText={(text) => status.setText(text)}
        />
      </div>
    </>
  );
}
