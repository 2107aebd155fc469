/*
 * Shows the user's avatar with a presence dot and opens the status editor above it. The
 * StatusDraft is created here and handed down, because the editor is a lazy part that comes and
 * goes with the popover. Opening fills the draft from `me`, the editor then writes into it, and it
 * is stopped when this component unmounts.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { useEffect, useMemo, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { PartPlace } from "@/shell/lazy-part";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { StatusDraft } from "@/widgets/custom-status/status-draft";
import { StatusEditor } from "./loaded-parts";
import { presenceOptionOf } from "./presence-options";

/** The user's picture; it opens what others see of them. */
export function StatusPopover({ me }: { me: User | undefined }) {
  const t = useTranslate();
  const [isOpen, setOpen] = useState(false);
  // Outlives the open popover: closing it saves what was typed last.
  const status = useMemo(() => new StatusDraft(), []);
  // Runs on unmount, not on closing, since `status` stays the same object throughout.
  useEffect(() => () => status.stop(), [status]);
  const changeOpen = (open: boolean) => {
    // Begins before the popover opens, so the editor's first render finds the values in the draft.
    // Closing leaves the draft alone. Without a user both fields begin as empty strings.
    if (open) status.begin({ emoji: me?.statusEmoji ?? "", text: me?.statusText ?? "" });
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
            presenceOptionOf(me).dot,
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
        {/* As tall as what comes. */}
        <PartPlace fallback={<div className="h-53" />}>
          <StatusEditor me={me} status={status} />
        </PartPlace>
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}
