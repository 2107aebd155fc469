/*
 * Draws the column beside a message and, when told to, the picture in it. In a channel the picture
 * is the chat's and opens the info panel; otherwise it is the sender's and opens the profile.
 */
import type { MessageRow } from "@/derived/messages/message-row";
import { openInfoPanel } from "@/shell/navigation/right-panel";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import type { BubbleFacts } from "./facts";

type Props = { row: MessageRow; chatId: string; facts: BubbleFacts; isShown: boolean };

/** The column beside the bubbles. The picture stands with the last message of a run. */
export function SenderPicture({ row, chatId, facts, isShown }: Props) {
  // The column is drawn even when empty, so the bubbles of one run stay in line.
  return (
    <div className="message-avatar max-sm:[&_[data-slot=avatar]]:size-8">
      {isShown && <Picture {...{ row, chatId, facts }} />}
    </div>
  );
}

function Picture({ row, chatId, facts }: Omit<Props, "isShown">) {
  const { chat, isChannel, senderName } = facts;
  // A channel whose chat isn't known falls back to the sender.
  if (!isChannel || !chat) {
    return <UserAvatar user={row.sender} size="md" showPresence openProfile />;
  }
  return (
    <button
      type="button"
      aria-label={senderName}
      onClick={(event) => {
        // Keeps the press from also selecting the message.
        event.stopPropagation();
        openInfoPanel(chatId);
      }}
      className={cn("flex rounded-full [&_[data-slot=avatar]]:rounded-full", focusRing)}
    >
      <ChatAvatar chat={chat} title={senderName} size="md" />
    </button>
  );
}
