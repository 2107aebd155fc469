/*
 * Shows one event in a dialog, with its time, chat, description and answers, and lets those with
 * the right to do so edit or delete it. The outer component follows the event in the store and
 * decides whether the dialog is open; the inner one settles which occurrence to show and builds
 * the content from it. Opening the chat and deleting the event both end in the same close
 * callback, so whoever holds the open state stays in charge of it.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import { Calendar, ChevronRight, Pencil, Repeat, Text, Trash2, Users } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { ensureChatEvents } from "@/derived/events/chat-events";
import { formatLongEventDay, formatTimeRange } from "@/derived/events/event-texts";
import { isAllDay, type Occurrence } from "@/derived/events/occurrences";
import { recurrenceKey } from "@/derived/events/repeat-presets";
import { useEventOccurrenceRange } from "@/derived/events/use-agenda";
import { canManageEvents } from "@/derived/messages/capabilities";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { showOwnChat } from "@/shell/links/show-chat";
import { showChatList } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { chatTitle } from "@/text/chat-names";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { peerColorVar } from "@/ui/peer/colours";
import { useMediaUrl } from "@/ui/peer/peer-world";
import { deleteEventWithToast } from "./actions";
import { EventDialogGate } from "./EventDialogGate";
import { EventCover } from "./EventParts";
import { RsvpSummary } from "./RsvpSummary";
import { RsvpToggle } from "./RsvpToggle";
import { useEventStage } from "./use-event-stage";

/**
 * The caller owns the open state: the dialog only asks for a change through onOpenChange.
 */
export type EventDetailsDialogProps = {
  eventId: string;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Without one the running or next occurrence is shown. */
  occurrence?: Occurrence;
  /** It is over: nobody asks who comes. */
  hideRsvp?: boolean;
  /** The address names the open event. */
  hasAddress?: boolean;
};

/** Everything about one event. Nothing while it isn't loaded, or when it is gone. */
export function EventDetailsDialog({ eventId, hasAddress, ...props }: EventDetailsDialogProps) {
  // Undefined as long as the store has no event with this id.
  const event = useRow(ulmera().stores.events, eventId);
  // One that was deleted closes the dialog.
  const shown = useStillShown(event);
  const { open, onOpenChange } = props;
  // Open follows the event in the store, while the content is drawn from the one still shown. This
  // way the details don't vanish at once when the event does, and the dialog can close with them
  // in it.
  return (
    <ResponsiveDialog
      open={open && event !== undefined}
      onOpenChange={onOpenChange}
      hasAddress={hasAddress}
    >
      {shown && <Details event={shown} eventId={eventId} {...props} />}
    </ResponsiveDialog>
  );
}

/** What the panel lays over a picture that reaches to its edges. */
const onCover = cn(
  "[&>[data-slot$=-close]]:rounded-full [&>[data-slot$=-close]]:bg-overlay/55 [&>[data-slot$=-close]]:text-overlay-foreground",
  "[&>[data-slot=drawer-handle]>div]:bg-overlay-foreground/60",
);

/**
 * The frame deals with hasAddress, and the content is handed an event that is certain to exist.
 */
type DetailsProps = Omit<EventDetailsDialogProps, "open" | "hasAddress"> & { event: ChatEvent };

function Details({ event, eventId, occurrence, hideRsvp, onOpenChange }: DetailsProps) {
  const translate = useTranslate();
  const chatId = uuidToString(event.chatId);
  // The chat may be missing from the store. The row that leads to it is then left out, and the
  // rest of the details still appear.
  const chat = useRow(ulmera().stores.chats, chatId);
  const { can } = useChatPermissions(chatId);
  // A calendar shows events of chats whose answers nobody has asked for yet.
  useEffect(() => {
    // Nothing waits for the result: the dialog is drawn with what is there, and the stores fill in
    // the rest.
    if (chatId) void ensureChatEvents(chatId);
  }, [chatId]);
  // Worked out even when an occurrence was passed in, since a hook has to run at each render.
  const next = useEventOccurrenceRange(event);
  // One that takes place once may be moved while it is open.
  const shown = (event.rrule && occurrence) || next;
  // A repeating event opened at a given occurrence keeps that one. For a single event the passed
  // occurrence is ignored: if it was opened at 10:00 and is then moved to 12:00, the dialog shows
  // 12:00.
  const { now, isPast } = useEventStage(event, shown);
  const coverFileId = uuidToString(event.coverFileId);
  // A file id alone is not enough. Until there is a URL for it, the layout without a picture is
  // used, with its own spacing and room for the close button beside the title.
  const hasCover = Boolean(useMediaUrl(coverFileId));
  // This has to stay below the hooks, as React needs them to run in the same order at each render.
  if (!shown) return null;
  const close = () => onOpenChange(false);
  // The footer with the toggle stays for a repeating event even when the shown occurrence is over,
  // because others may follow. A single event loses it once its end is reached, and hideRsvp
  // removes it in both cases.
  return (
    <ResponsiveDialogContent
      aria-describedby={undefined}
      shouldFocusContent
      className={cn("gap-0 sm:max-w-96", hasCover && onCover)}
    >
      <div
        className={cn(
          "-mx-5 min-h-0 flex-1 overflow-y-auto overscroll-contain px-5 text-sm",
          // Without a picture there is room for the rings of focus.
          hasCover ? "-mt-8 sm:-mt-5 rounded-t-[28px] sm:rounded-none" : "-mt-1 pt-1",
        )}
      >
        {hasCover && (
          <div className="-mx-5 mb-5">
            <EventCover coverFileId={coverFileId} />
          </div>
        )}
        <header className={cn("mb-3 flex items-start gap-1", !hasCover && "pr-8")}>
          <span
            aria-hidden="true"
            style={{ background: `hsl(${peerColorVar(chatId)})` }}
            className="mt-2 mr-3.5 ml-1 size-3 shrink-0 rounded-[4px]"
          />
          <DialogTitle className="wrap-anywhere flex-1 text-lg">{event.title}</DialogTitle>
          {canManageEvents(chat, can) && (
            <ManageButtons event={event} eventId={eventId} onDeleted={close} />
          )}
        </header>
        <Row icon={<Calendar />}>
          <p className="font-semibold">{formatLongEventDay(shown.startMs)}</p>
          <p className="text-muted-foreground text-xs tabular-nums">
            {formatTimeRange(shown.startMs, shown.endMs)}
            {!isAllDay(shown) &&
              ` · ${event.durationMin} ${translate("ulmera.events.dialog.minutes")}`}
          </p>
        </Row>
        {event.rrule && <Row icon={<Repeat />}>{translate(recurrenceKey(event.rrule))}</Row>}
        {chat && chatId && <ChatButton chat={chat} chatId={chatId} onOpened={close} />}
        {event.description && (
          <Row icon={<Text />}>
            <p className="wrap-anywhere whitespace-pre-wrap">{event.description}</p>
          </Row>
        )}
        <RsvpSummary
          eventId={eventId}
          names={5}
          isPast={isPast}
          leading={<RowIcon icon={<Users />} />}
          className="py-1.5"
        />
      </div>
      {!hideRsvp && (event.rrule || shown.endMs > now) && (
        <footer className="-mx-5 mt-3 -mb-2 border-border border-t px-5 pt-3 font-semibold text-sm">
          <RsvpToggle eventId={eventId} />
        </footer>
      )}
    </ResponsiveDialogContent>
  );
}

/**
 * Kept apart from the row because the summary of answers takes the bare icon as its leading part
 * and lays out its own line.
 */
const RowIcon = ({ icon }: { icon: ReactNode }) => (
  <span aria-hidden="true" className="text-muted-foreground [&_svg]:size-5">
    {icon}
  </span>
);

const Row = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <div className="flex items-start gap-3.5 py-1.75">
    <RowIcon icon={icon} />
    <div className="min-w-0 flex-1">{children}</div>
  </div>
);

type ChatButtonProps = { chat: Chat; chatId: string; onOpened: () => void };

function ChatButton({ chat, chatId, onOpened }: ChatButtonProps) {
  const { users, selfId } = ulmera().stores;
  const title = useDerived(() => chatTitle(chat, users, selfId.get()), [chat, users, selfId]);
  // The dialog is asked to close before the navigation starts. A forum goes through showOwnChat
  // alone and returns early; other chats are selected and the chat list is shown as well.
  const open = () => {
    onOpened();
    if (chat.kind === ChatKind.FORUM) {
      showOwnChat(chatId);
      return;
    }
    selectChat(chatId);
    showChatList();
  };
  return (
    <button
      type="button"
      onClick={open}
      className={cn(
        "-mx-2 my-0.5 flex w-[calc(100%+1rem)] items-center gap-3 rounded-lg px-2 py-1.5 text-left hover:bg-tint-hover",
        focusRing,
      )}
    >
      <span className="-ml-0.5">
        <ChatAvatar chat={chat} title={title} size="xs" />
      </span>
      <span className="min-w-0 flex-1 truncate">{title}</span>
      <ChevronRight aria-hidden="true" className="size-4 text-muted-foreground" />
    </button>
  );
}

/**
 * onDeleted is called only after a deletion that succeeded, not when one is merely asked for.
 */
type ManageProps = { event: ChatEvent; eventId: string; onDeleted: () => void };

function ManageButtons({ event, eventId, onDeleted }: ManageProps) {
  const translate = useTranslate();
  const confirm = useConfirm();
  const [isEditing, setEditing] = useState(false);
  // Serves as the key of the edit dialog. A new number makes React drop the old form with its
  // state and mount a new one.
  const [editCount, setEditCount] = useState(0);
  // React applies both changes in one render, so the new form mounts already open. The first click
  // takes the count from 0 to 1.
  const edit = () => {
    setEditCount(editCount + 1);
    setEditing(true);
  };
  const remove = async () => {
    const isSure = await confirm({
      title: translate("ulmera.confirm.deleteEvent.title"),
      description: translate("ulmera.confirm.deleteEvent.description"),
      confirmLabel: translate("ulmera.confirm.deleteEvent.confirm"),
    });
    // Without consent no deletion is started. If it was started but didn't succeed, the details
    // stay open and the user can try again.
    if (isSure && (await deleteEventWithToast(eventId))) onDeleted();
  };
  return (
    <>
      <IconButton
        size="sm"
        icon={<Pencil />}
        className="-my-0.5"
        title={translate("ulmera.events.edit")}
        onClick={edit}
      />
      <IconButton
        size="sm"
        variant="danger"
        icon={<Trash2 />}
        className="-my-0.5"
        title={translate("ulmera.events.delete")}
        onClick={() => void remove()}
      />
      {/* Each time it begins with what the event is by then. */}
      <EventDialogGate
        key={editCount}
        open={isEditing}
        onOpenChange={setEditing}
        editEvent={event}
      />
    </>
  );
}
