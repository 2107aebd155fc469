/*
 * Draws the rows under the header of the hub: calls, meetings that are on, and what comes next.
 * `stripRows` picks them from the agenda, the chats and the call stores, and `HubLiveStrip` gives
 * each kind its own component. Meetings and next rows share `StripIcon` and `StripText`, so their
 * columns line up, while call rows leave the drawing to `ChatCallStrip`. A click on the text of a
 * meeting or next row leads to its chat.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { liveForLabel, untilLabel } from "@/derived/events/event-texts";
import { isAllDay, occurrenceOf } from "@/derived/events/occurrences";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { selectChat } from "@/shell/navigation/select-chat";
import { joinCall } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { ChatCallStrip } from "@/widgets/calls/ChatCallStrip";
import { HeaderStripRow } from "@/widgets/header-strip/HeaderStripRow";
import { LiveDot } from "../events/entry";
import { areSameRecords } from "./live-calls";
import { meetingTime } from "./meeting-time";
import { type StripRow, stripRows } from "./strip-rows";
import { useChatAndTitle } from "./use-chat-and-title";

/** What is on right now in the user's chats, and the next meeting. */
export function HubLiveStrip({ items }: { items: readonly AgendaItem[] }) {
  const { stores } = ulmera();
  // The clock and the joined call are read inside the callback, while `items` and `stores` come
  // from outside and are therefore listed as dependencies. `areSameRecords` compares the rows, so
  // a new minute that changes none of them need not count as a change.
  const rows = useDerived(
    () =>
      stripRows({
        items,
        now: minuteClock.get(),
        chats: stores.chats,
        calls: stores.calls,
        callParticipants: stores.callParticipants,
        joinedCallId: activeCallSessionStore.get()?.callId ?? null,
      }),
    [items, stores],
    areSameRecords,
  );
  return (
    // On a busy day the rest of the page keeps its half.
    <div className="max-h-[calc(var(--app-h)*0.45)] overflow-y-auto overscroll-contain">
      {rows.map((row) => {
        if (row.kind === "call") return <CallRow key={row.callId} row={row} />;
        // The occurrence time belongs in the key because occurrences of a repeating event can
        // share one event id. The kind keeps a row that is on apart from one that is still to
        // come.
        const key = `${row.kind}:${uuidToString(row.item.event?.id)}:${row.item.occursAtMs}`;
        if (row.kind === "meeting") return <MeetingRow key={key} row={row} />;
        return <NextRow key={key} row={row} />;
      })}
    </div>
  );
}

/**
 * Narrows the union by `kind`, so that each row component sees just the fields of its own variant:
 * `RowOf<"call">` has a `roster`, for instance, and `RowOf<"meeting">` an `item`.
 */
type RowOf<Kind extends StripRow["kind"]> = { row: Extract<StripRow, { kind: Kind }> };

/** A topic shows the forum that it belongs to. */
function ChatStripAvatar({ chat, title }: { chat: Chat; title: string }) {
  // For a chat that isn't a topic the id is null, because `useRow` is a hook and can't be skipped.
  // When no forum is found, the chat itself supplies the picture and title.
  const forumId = chat.kind === ChatKind.TOPIC ? uuidToString(chat.parentChatId) : null;
  const forum = useRow(ulmera().stores.chats, forumId);
  return <ChatAvatar chat={forum ?? chat} title={forum?.title ?? title} size="xs" />;
}

/** As wide as the pictures of the other rows, so that all texts begin in one line. */
const StripIcon = ({ chat, title }: { chat?: Chat; title: string }) => (
  <span className="flex w-6 shrink-0">{chat && <ChatStripAvatar chat={chat} title={title} />}</span>
);

/**
 * Draws nothing for a missing chat or one that isn't verified. The badge is inline, so it follows
 * the chat name as part of the same line.
 */
function ChatMark({ chat }: { chat: Chat | undefined }) {
  const translate = useTranslate();
  return (
    chat?.verified && (
      <VerifiedBadge
        title={translate("ulmera.common.verifiedChat")}
        className="ml-1 inline align-[-2px]"
      />
    )
  );
}

type TextProps = {
  title: string;
  /**
   * Sits inside the truncated span of the title, directly in front of it.
   */
  before?: ReactNode;
  /** The chat. */
  place?: ReactNode;
  /**
   * Doesn't shrink; when room is short, the title and the place give way instead.
   */
  time: string;
  onClick: () => void;
};

/**
 * `whitespace-pre` keeps the spaces around the dot, which would otherwise collapse at the edges of
 * a flex item. Phones hide the separator before the place, as a new line begins there.
 */
const between = <span className="whitespace-pre"> · </span>;

/** The title first, the rest quietly; on phones below it. The time is never cut. */
const StripText = ({ title, before, place, time, onClick }: TextProps) => (
  <button
    type="button"
    onClick={onClick}
    className={cn(
      "flex min-w-0 flex-1 rounded-sm text-left text-muted-foreground text-sm max-sm:flex-col max-sm:leading-4.5",
      focusRing,
    )}
  >
    <span className="truncate">
      {before}
      <b className="font-semibold text-foreground">{title}</b>
    </span>
    <span className="flex min-w-0 max-sm:text-xs sm:contents">
      {place && (
        <span className="truncate sm:shrink-3">
          <span className="max-sm:hidden">{between}</span>
          {place}
        </span>
      )}
      <span className="shrink-0">
        <span className={cn(!place && "max-sm:hidden")}>{between}</span>
        {time}
      </span>
    </span>
  </button>
);

/**
 * Picture, chat name and badge appear only on a row with `isFirst`. The others keep the empty icon
 * column, so their titles still begin in the same place.
 */
function MeetingRow({ row: { chatId, item, isFirst } }: RowOf<"meeting">) {
  const translate = useTranslate();
  const { chat, title } = useChatAndTitle(chatId);
  // Subscribed to here, so that the labels for how long it has been on and until when are renewed
  // with the clock.
  const now = useValue(minuteClock);
  // Missing while no part takes calls. The button then opens the chat, as it also does for an
  // event without a `callId`; with both present it joins the call of that chat.
  const join = useTaken(joinCall);
  // An all-day occurrence has no useful running time, so it reads "all day" instead of the two
  // labels.
  const occurrence = occurrenceOf(item);
  const open = () => selectChat(chatId);
  return (
    <HeaderStripRow
      size="interactive"
      className="bg-success-soft/45"
      icon={<StripIcon chat={isFirst ? chat : undefined} title={title} />}
      content={
        <StripText
          onClick={open}
          before={<LiveDot className="mr-2.5 ml-1 align-[1px]" />}
          title={item.event?.title ?? ""}
          place={
            isFirst && (
              <>
                {title}
                <ChatMark chat={chat} />
              </>
            )
          }
          time={
            isAllDay(occurrence)
              ? translate("ulmera.hub.cal.allDay")
              : `${liveForLabel(occurrence, now)} · ${untilLabel(occurrence, now)}`
          }
        />
      }
      controls={
        <Button
          variant="success"
          size="sm"
          onClick={() => (item.event?.callId && join ? join({ chatId }) : open())}
        >
          {translate("ulmera.hub.join")}
        </Button>
      }
    />
  );
}

/**
 * Without `hasChat` the picture and the place are left out, and only title and time remain. The
 * number of people going appears from 1 upwards; comparing with `> 0` matters, as React would
 * print a bare 0.
 */
function NextRow({ row: { chatId, item, hasChat } }: RowOf<"next">) {
  const translate = useTranslate();
  const { chat, title } = useChatAndTitle(chatId);
  // The value of the clock is passed on, so the text is worked out anew when the minute changes.
  const time = meetingTime(item, useValue(minuteClock));
  return (
    <HeaderStripRow
      icon={<StripIcon chat={hasChat ? chat : undefined} title={title} />}
      content={
        <StripText
          onClick={() => selectChat(chatId)}
          title={item.event?.title ?? ""}
          place={hasChat && title}
          time={time}
        />
      }
      controls={
        item.goingCount > 0 && (
          <span className="shrink-0 text-muted-foreground text-xs max-sm:hidden">
            {translate("ulmera.events.goingCount", { count: item.goingCount })}
          </span>
        )
      }
    />
  );
}

function CallRow({ row }: RowOf<"call">) {
  // `hasChatTitle` decides about both the chat name and the verified mark, so the mark never
  // stands beside a title that doesn't name the chat.
  const { chatId, roster, eventTitle, hasChatTitle, isJoined } = row;
  const translate = useTranslate();
  const { chat, title } = useChatAndTitle(chatId);
  // A call that belongs to an event goes by the event title, others by a general text. With the
  // chat name added, an event "Standup" in a chat "Team" reads "Standup · Team".
  const name = eventTitle ?? translate("ulmera.middle.header.activeCall");
  return (
    <ChatCallStrip
      {...{ chatId, roster, isJoined }}
      title={hasChatTitle ? `${name} · ${title}` : name}
      isVerifiedChat={hasChatTitle && chat?.verified}
    />
  );
}
