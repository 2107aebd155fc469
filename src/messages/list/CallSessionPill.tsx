/*
 * Draws the line for a call and makes it a button when there are messages to show for that call.
 * One derived value decides which: it goes from the chat to its call and on to the call's own
 * timeline, then has callSessionMessages work out count and end for the range that the row's
 * message gives. If any of these steps finds nothing, the plain ServicePill is drawn with the same
 * children.
 */
import { Phone } from "lucide-react";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTranslate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { openCallChatPanel } from "@/shell/navigation/right-panel";
import { callSessionMessages, callSessionRange } from "./call-session";
import { PillButton, ServicePill, TimeStamp } from "./pills";

type Props = { row: MessageRow; target: ComposerTarget; children: ReactNode };

/** A call of the chat; leads to what was written in it. */
export function CallSessionPill({ row, target: { chatId, timelineId }, children }: Props) {
  const translate = useTranslate();
  const { stores } = ulmera();
  const session = useDerived(
    () => {
      const callId = uuidToString(stores.chats.get(chatId)?.callId);
      const call = callId === null ? undefined : stores.calls.get(callId);
      const callTimelineId = uuidToString(call?.timelineId);
      const range = callSessionRange(row.message);
      if (callTimelineId === null || !range) return null;
      // These come from the timeline that the row stands in, while the tail below is that of the
      // call's timeline.
      const messages = stores.windows.get(timelineId)?.messages ?? [];
      const tail = stores.timelines.get(callTimelineId)?.lastMsgId ?? 0n;
      const { count, end } = callSessionMessages(range, messages, tail);
      const { unreadCount = 0, lastReadMsgId = 0n } = stores.readStates.get(callTimelineId) ?? {};
      // The unread count covers the whole call timeline, so the end of this range must also lie
      // past the read mark. With from 10 and end 14, a mark at 12 shows the dot; a mark at 14
      // doesn't, even if later messages are unread.
      const hasUnread = unreadCount > 0 && end > lastReadMsgId && end > range.from;
      return count > 0 ? { callTimelineId, from: range.from, count, hasUnread } : null;
    },
    [row, chatId, timelineId, stores],
    (a, b) => a === b || (a !== null && b !== null && isSameRecord(a, b)),
  );
  if (!session) return <ServicePill row={row}>{children}</ServicePill>;
  const { callTimelineId, from, count, hasUnread } = session;
  return (
    <PillButton
      className="inline-flex items-center gap-1.5"
      onClick={() => openCallChatPanel(chatId, callTimelineId, from + 1n)}
    >
      <Phone aria-hidden="true" className="size-3.5 shrink-0" />
      <span>
        {children}
        {" · "}
        <u className="underline-offset-3">
          {translate("ulmera.middle.service.callSessionMessages", { count })}
        </u>
        <TimeStamp row={row} />
      </span>
      {hasUnread && (
        <span
          role="img"
          aria-label={translate("ulmera.middle.service.callChatUnread")}
          className="size-1.75 shrink-0 rounded-full bg-accent"
        />
      )}
    </PillButton>
  );
}
