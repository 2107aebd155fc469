/*
 * Draws two kinds of rows for the panel of today: a meeting, and a call that people are in. In
 * both, an empty button is stretched over the row, and the texts above it let presses through,
 * while CallButton takes its own; so no button lies inside another. The stretched button is named
 * by the ids of the texts. These are hidden from screen readers in their own place, which keeps
 * them from being read twice.
 */
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { Phone } from "lucide-react";
import { type Ref, useId } from "react";
import { ulmera } from "@/client/current-client";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { formatClockTime, startsSoonLabel } from "@/derived/events/event-texts";
import { eventIdOf, isAllDay, isOccurrenceLive, occurrenceOf } from "@/derived/events/occurrences";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { showChatList } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { peerColorVar } from "@/ui/peer/colours";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { CallButton } from "@/widgets/calls/CallButton";
import { openEventDetails } from "../../events/entry";
import type { LiveCall } from "../live-calls";
import { useChatAndTitle } from "../use-chat-and-title";

/** Covers its row, so that the whole of it can be pressed beside its own button. */
const underRow = cn("absolute inset-0 cursor-pointer rounded-xl hover:bg-tint-hover", focusRing);

/** A meeting of today. */
export function TodayMeetingRow({ item, ref }: { item: AgendaItem; ref?: Ref<HTMLDivElement> }) {
  const translate = useTranslate();
  const { callParticipants } = ulmera().stores;
  // Draws the row again as the minutes pass, so that the label about a start that is near keeps up
  // with the clock.
  const now = useValue(minuteClock);
  const chatId = uuidToString(item.event?.chatId) ?? "";
  const { chat, title } = useChatAndTitle(chatId);
  // Depends on who is in the calls as well as on the time, so a change among the participants is
  // followed without waiting for the next minute.
  const isLive = useDerived(
    () => isOccurrenceLive(item, minuteClock.get(), callParticipants),
    [item, callParticipants],
  );
  // A meeting without a call has no id here and gets no CallButton, even while it is live.
  const callId = uuidToString(item.event?.callId);
  // Doesn't prove by itself that there is a call: with no session and no call id, two absent
  // values may be equal. The condition for the button therefore tests callId as well.
  const isJoined = useValue(activeCallSessionStore)?.callId === callId;
  // Both times go along when the details open, since the id of a repeating event doesn't tell
  // which of its occurrences was pressed.
  const { startMs, endMs } = occurrenceOf(item);
  // Being live goes before the label about a near start, so the row tells one state at a time.
  // Where there is neither, the dot before the state is left out too.
  const state = isLive ? (
    <span className="text-success-text">{translate("ulmera.hub.home.liveNow")}</span>
  ) : (
    startsSoonLabel(startMs, now)
  );
  // Where there is no id, pressing the row does nothing.
  const eventId = eventIdOf(item);
  // Two ids, so that the button can be named by the text first and the time after it, though the
  // time stands first on the screen.
  const [timeId, textId] = [useId(), useId()];
  return (
    <div ref={ref} data-slot="today-meeting" className="relative flex h-14 items-center gap-3 px-2">
      <button
        type="button"
        aria-labelledby={`${textId} ${timeId}`}
        onClick={() => eventId && openEventDetails(eventId, { startMs, endMs })}
        className={underRow}
      />
      <span
        id={timeId}
        aria-hidden="true"
        className="pointer-events-none relative flex w-10 shrink-0 flex-col tabular-nums"
      >
        {isAllDay(occurrenceOf(item)) ? (
          <span className="font-semibold text-xs">{translate("ulmera.hub.cal.allDay")}</span>
        ) : (
          <>
            <span className="font-semibold text-sm leading-4.5">{formatClockTime(startMs)}</span>
            <span className="text-muted-foreground text-xs">{formatClockTime(endMs)}</span>
          </>
        )}
      </span>
      <span
        aria-hidden="true"
        className="pointer-events-none relative h-9 w-0.75 shrink-0 rounded-full"
        style={{ background: `hsl(${peerColorVar(chatId)})` }}
      />
      <span
        id={textId}
        aria-hidden="true"
        className="pointer-events-none relative flex min-w-0 flex-1 flex-col"
      >
        <span className="truncate font-semibold text-sm">{item.event?.title}</span>
        <span className="flex items-center gap-1 text-muted-foreground text-xs">
          {chat && <ChatAvatar chat={chat} title={title} size="2xs" />}
          <span className="truncate">{title}</span>
          {/* The state is never cut. */}
          {state && <span className="shrink-0">· {state}</span>}
        </span>
      </span>
      {isLive && callId && !isJoined && (
        <span className="relative flex">
          <CallButton chatId={chatId} isJoined={false} />
        </span>
      )}
    </div>
  );
}

/** A call that people are in. */
export function TodayCallRow({ call }: { call: LiveCall }) {
  const translate = useTranslate();
  // Here isJoined comes with the call, and the button stays when the user has joined. A meeting
  // row works it out itself and then leaves the button out.
  const { chatId, title, roster, isJoined } = call;
  // Drops participants whose id can't be read, since flatMap adds nothing for an empty array. The
  // avatar and the count both come from this list: a roster of three with one such entry is told
  // as 2.
  const people = roster.flatMap(({ userId }) => uuidToString(userId) ?? []);
  const first = useRow(ulmera().stores.users, people[0]);
  const textId = useId();
  // Pressing the row leads to the chat and leaves the call as it is; the call has its own button.
  const open = () => {
    selectChat(chatId);
    showChatList();
  };
  return (
    <div className="relative flex h-14 items-center gap-3 px-2">
      <button type="button" aria-labelledby={textId} onClick={open} className={underRow} />
      <span className="pointer-events-none relative flex">
        <UserAvatar user={first} size="md" />
        <span className="absolute -right-0.5 -bottom-0.5 grid size-4.5 place-items-center rounded-full bg-success text-success-foreground shadow-[0_0_0_2px_var(--on)]">
          <Phone aria-hidden="true" className="size-2.5 fill-current" />
        </span>
      </span>
      <span
        id={textId}
        aria-hidden="true"
        className="pointer-events-none relative flex min-w-0 flex-1 flex-col"
      >
        <span className="truncate font-semibold text-sm">{title}</span>
        <span className="truncate text-muted-foreground text-xs">
          {translate("ulmera.middle.header.inCall", { count: people.length })}
        </span>
      </span>
      <span className="relative flex">
        <CallButton chatId={chatId} isJoined={isJoined} />
      </span>
    </div>
  );
}
