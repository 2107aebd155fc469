/*
 * Shows a button with a dot while the store holds a scheduled message of this timeline, and
 * renders nothing otherwise. A click opens the panel of scheduled messages, or closes it if it
 * already shows this chat.
 */
import { CalendarClock } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { closeRightPanel, openScheduledPanel, rightPanel } from "@/shell/navigation/right-panel";
import type { ChatRef } from "@/text/chat-names";
import { IconButton } from "@/ui/controls/IconButton";

/** Leads to the messages that will be sent later; only there while there are some. */
export function ScheduledButton({ chatId, timelineId }: ChatRef) {
  const translate = useTranslate();
  const { scheduled } = ulmera().stores;
  const panel = useValue(rightPanel);
  // The ids of the messages are turned into strings to compare with `timelineId`; an empty store
  // gives false.
  const hasSome = useDerived(
    () =>
      [...scheduled.values()].some((message) => uuidToString(message.timelineId) === timelineId),
    [scheduled, timelineId],
  );
  if (!hasSome) return null;
  // A panel open for another chat doesn't count, so a click then switches it to this one.
  const isShown = panel?.kind === "scheduled" && panel.chatId === chatId;
  return (
    <IconButton
      icon={<CalendarClock />}
      active={isShown}
      title={translate("ulmera.middle.scheduled.title")}
      badge={<span className="mt-1.5 mr-1.5 block size-1.5 rounded-full bg-accent" />}
      onClick={() => (isShown ? closeRightPanel() : openScheduledPanel(chatId))}
    />
  );
}
