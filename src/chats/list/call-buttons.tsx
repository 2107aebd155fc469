/*
 * Decides what the call controls of a row do and draws two of them, the call button and the roster
 * toggle. `useCallActions` turns the row and its call into two handlers, `press` for the button
 * and `enter` for a double click. Both depend on the same three states: no call, a call one hasn't
 * joined, and a call one has joined.
 */
import { Phone, PhoneOff, Users } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { canShowCallButton, canStartCall } from "@/derived/calls/call-rules";
import type { ChatCall } from "@/derived/calls/chat-call";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { joinCall, leaveCall, showCall, startCall } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { chatRowCallSlot } from "@/shell/slots/chat-list";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

/** What the call buttons of a row do; null where there are none. */
export function useCallActions({ chat, chatId, peerKind }: ChatListRow, call: ChatCall | null) {
  const isOwner = useValue(ulmera().stores.selfId) === uuidToString(chat.ownerUserId);
  const start = useTaken(startCall);
  // Without `start` the row gets neither handler, even while a call is running. The hooks stand
  // above this return so that their order stays the same in each render.
  if (!start) return null;
  // Joined leaves, running joins, and with no call one is started if the rules let this user do
  // so; otherwise the press does nothing.
  const press = () => {
    if (call?.isJoined) leaveCall({ chatId });
    else if (call) joinCall({ chatId });
    else if (canStartCall(chat, isOwner)) start({ chatId });
  };
  /** By a double click one gets into the call, whoever may begin one by the button. */
  const enter = () => {
    if (peerKind === "private" || peerKind === "saved") return;
    // Unlike the button, a double click in a joined call shows it and doesn't leave it.
    if (call?.isJoined) showCall({ chatId });
    else if (call) joinCall({ chatId });
    else start({ chatId });
  };
  // `press` is null where the button isn't to be shown, while `enter` stays usable.
  return { enter, press: canShowCallButton(chat, call !== null, isOwner) ? press : null };
}

type ButtonProps = { chatTitle: string; call: ChatCall | null; onClick: () => void };

export function ChatCallButton({ chatTitle, call, onClick }: ButtonProps) {
  const translate = useTranslate();
  const Icon = call?.isJoined ? PhoneOff : Phone;
  // No call gives "call", one that runs without the user "joinCall", and a joined one "leaveCall".
  const label = call?.isJoined ? "leaveCall" : call ? "joinCall" : "call";
  return (
    <button
      type="button"
      aria-label={translate(`ulmera.middle.header.${label}`)}
      // Each row has one of the same name.
      aria-description={chatTitle}
      onClick={onClick}
      className={cn(
        "grid size-9 place-items-center rounded-lg",
        focusRing,
        call?.isJoined
          ? "bg-destructive text-destructive-foreground"
          : call
            ? "bg-success text-success-foreground"
            : "bg-tint-pressed group-data-selected/row:bg-primary-foreground/20",
      )}
    >
      <Icon
        aria-hidden="true"
        className={cn("size-4.5", call && !call.isJoined && "fill-current")}
      />
    </button>
  );
}

/** Shows and hides who is in the call. */
export function RosterToggle({ call, onClick }: { call: ChatCall; onClick: () => void }) {
  const translate = useTranslate();
  const count = call.roster.length;
  // The toggle is drawn only while the slot has a filling.
  if (!useValue(chatRowCallSlot.filling)) return null;
  return (
    <button
      type="button"
      aria-label={translate("ulmera.left.call.participants", { count })}
      onClick={onClick}
      className={cn(
        "flex h-9 items-center gap-1 rounded-lg px-2 font-semibold text-success-text text-xs hover:bg-tint-hover group-data-selected/row:text-inherit",
        focusRing,
      )}
    >
      <Users aria-hidden="true" className="size-3.5" />
      {count}
    </button>
  );
}
