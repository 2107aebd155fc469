/*
 * Shows a preview card in place of messages for a forum that is only being looked at. Leaving it,
 * by Escape or by the back button of a compact window, clears the selected chat.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ArrowLeft } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { selectChat } from "@/shell/navigation/select-chat";
import { IconButton } from "@/ui/controls/IconButton";
import { useEscape } from "@/ui/history/escape";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { ChatPreviewCard } from "@/widgets/chat-preview/ChatPreviewCard";

/** A forum that the user isn't in: what it is, and the way to its topics. */
export function ForumPeekView({ chat }: { chat: Chat }) {
  const translate = useTranslate();
  const isCompact = useWindowSizeClass() === "compact";
  // Shared by key and button, so both ways out do the same.
  const close = () => selectChat(null);
  // Always on, since this view has no selection or other state that would have to be closed first.
  useEscape("chat", true, close);
  return (
    <div className="grain flex min-h-0 min-w-0 flex-1 flex-col overflow-y-auto">
      {isCompact && (
        <IconButton
          icon={<ArrowLeft />}
          title={translate("common.actions.back")}
          onClick={close}
          className="m-2"
        />
      )}
      <div className="m-auto w-full max-w-96 p-6">
        <ChatPreviewCard variant="arrival" chat={chat} />
      </div>
    </div>
  );
}
