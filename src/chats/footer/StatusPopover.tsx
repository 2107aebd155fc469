import { PresenceMode, type User } from "@proto/ulmera/v1/domain/user_pb";
import { Check } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import { menuCaption, popupRow } from "@/ui/menus/styles";
import { toastError } from "@/ui/overlays/toast-error";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { CustomStatusLine } from "@/widgets/custom-status/CustomStatusLine";
import { useStatusDraft } from "./status-draft";

const PRESENCE_OPTIONS = [
  { mode: PresenceMode.AUTO, id: "active", dot: "bg-online" },
  { mode: PresenceMode.AWAY, id: "away", dot: "bg-away" },
  { mode: PresenceMode.DND, id: "dnd", dot: "bg-busy" },
] as const;

function setPresence(mode: PresenceMode): void {
  ulmera()
    .users.setPresence(mode)
    .catch((error) => toastError("ulmera.left.statusPopover.failed", error));
}

/** The user's picture; it opens what others see of them. */
export function StatusPopover({ me }: { me: User | undefined }) {
  const t = useTranslate();
  const [isOpen, setOpen] = useState(false);
  const { status, editor } = useStatusDraft();
  const mode = me?.presenceMode || PresenceMode.AUTO;
  const current = PRESENCE_OPTIONS.find((option) => option.mode === mode) ?? PRESENCE_OPTIONS[0];
  const changeOpen = (open: boolean) => {
    if (open) editor.begin({ emoji: me?.statusEmoji ?? "", text: me?.statusText ?? "" });
    setOpen(open);
  };
  const title = t("ulmera.left.statusPopover.title");
  return (
    <ResponsivePopover open={isOpen} onOpenChange={changeOpen}>
      <ResponsivePopoverTrigger
        aria-label={title}
        className={cn("touchable relative flex shrink-0 rounded-full", focusRing)}
      >
        <UserAvatar user={me} size="sm" />
        <span
          className={cn(
            "absolute -right-px -bottom-px size-2.25 rounded-full shadow-[0_0_0_2px_var(--on)]",
            current.dot,
          )}
        />
      </ResponsivePopoverTrigger>
      <ResponsivePopoverContent
        label={title}
        side="top"
        align="start"
        alignOffset={-12}
        sideOffset={16}
        className="gap-0 p-1.5"
      >
        <div>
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
                "w-full text-left hover:bg-tint-hover aria-pressed:bg-tint-pressed in-data-sheet:min-h-12 in-data-sheet:text-base",
              )}
            >
              <span className={cn("size-2.5 shrink-0 rounded-full", option.dot)} />
              <span className="flex-1">
                {t(`ulmera.settings.profile.status.presence.${option.id}`)}
              </span>
              {option === current && <Check aria-hidden="true" className="text-primary-text" />}
            </button>
          ))}
        </div>
        <h3 className={menuCaption}>{t("ulmera.left.statusPopover.customTitle")}</h3>
        <div className="px-1 pt-0.5 pb-1">
          <CustomStatusLine
            {...status}
            onEmoji={(emoji) => editor.setEmoji(emoji)}
            onText={(text) => editor.setText(text)}
          />
        </div>
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}
