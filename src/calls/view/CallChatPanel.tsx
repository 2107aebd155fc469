/*
 * Shows the chat of a call by filling the shared chat column slot with a small header in place of
 * the usual one. The slot gets the id of the chat that the call belongs to, together with the
 * timeline of the call itself. Whether the panel is open is decided outside: its button only calls
 * onClose.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ArrowLeft, MessageSquareText, X } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { type ChatColumnFeatures, chatColumnSlot } from "@/shell/slots/chat-column";
import { Slot } from "@/shell/slots/slot";
import { chatTitle } from "@/text/chat-names";
import { IconButton } from "@/ui/controls/IconButton";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";

/**
 * Kept outside the component, so that every render hands over the same object.
 */
const features: ChatColumnFeatures = {
  entityHeader: false,
  search: false,
  callControls: false,
  pinnedBar: false,
  entityMenu: false,
  audioPlayer: false,
};

type Props = {
  /** Of the call, which has a chat of its own. */
  timelineId: string;
  /** The chat that the call belongs to. */
  chat: Chat;
  onClose: () => void;
};

/** What people write during a call. */
export function CallChatPanel({ timelineId, chat, onClose }: Props) {
  // The slot's target needs the id as a string; without one nothing is drawn, the close button
  // included.
  const chatId = uuidToString(chat.id);
  if (chatId === null) return null;
  return (
    <Slot
      of={chatColumnSlot}
      target={{ chatId, timelineId }}
      chat={chat}
      variant="minimal"
      features={features}
      headerSlot={<PanelHeader chat={chat} onClose={onClose} />}
    />
  );
}

function PanelHeader({ chat, onClose }: Pick<Props, "chat" | "onClose">) {
  const translate = useTranslate();
  const isCompact = useWindowSizeClass() === "compact";
  const { users, selfId } = ulmera().stores;
  // The title may depend on who is looking, so the own id goes in along with the users.
  const title = useDerived(() => chatTitle(chat, users, selfId.get()), [chat, users, selfId]);
  // Made once and placed by window size: an arrow before the title in a compact window, a cross
  // after it otherwise. Both do the same.
  const close = (
    <IconButton
      icon={isCompact ? <ArrowLeft /> : <X />}
      aria-label={translate("ulmera.calls.chat.close")}
      onClick={onClose}
    />
  );
  return (
    // Messages pass below it.
    <IslandHeader floating={false} className="bg-chat-background">
      {isCompact && close}
      <MessageSquareText aria-hidden="true" className="size-5 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1 pl-1">
        <span className="block truncate font-bold font-title text-base leading-5">
          {translate("ulmera.calls.chat.title")}
        </span>
        <span className="block truncate text-muted-foreground text-xs">{title}</span>
      </span>
      {!isCompact && close}
    </IslandHeader>
  );
}
