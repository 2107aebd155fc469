/*
 * Draws what stands above a message's content: the sender's name, the header of a forward and the
 * answered message, each only when it applies. `SenderName` works from facts prepared by the
 * caller, while `Reply` builds its preview from the row and the client's stores. A click on the
 * preview goes up through `onJumpToMessage` with the id of the answered message.
 */
import type { CSSProperties } from "react";
import { ulmera } from "@/client/current-client";
import { roleColor } from "@/derived/chats/roles";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTranslate } from "@/i18n/i18n";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { buildQuotePreview } from "@/text/quote-preview";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";
import { ForwardedHeader } from "./ForwardedHeader";
import type { BubbleFacts } from "./facts";
import { ReplyPreviewBlock } from "./ReplyPreviewBlock";
import { senderNameColor } from "./sender-colour";

type Props = {
  row: MessageRow;
  facts: BubbleFacts;
  onJumpToMessage: (msgId: bigint) => void;
};

/** Who says it, where it comes from and what it answers. */
export function BubbleHead({ row, facts, onJumpToMessage }: Props) {
  const { forward, reply } = row.message;
  return (
    <div className="bubble-block">
      {facts.showsSender && <SenderName row={row} facts={facts} />}
      {forward && <ForwardedHeader forward={forward} />}
      {reply && <Reply row={row} isOut={facts.isOut} onJumpToMessage={onJumpToMessage} />}
    </div>
  );
}

function SenderName({ row, facts }: Omit<Props, "onJumpToMessage">) {
  const translate = useTranslate();
  const { isChannel, isBot, chat, senderRole, senderName, nameColour } = facts;
  // In a channel the badge speaks for the chat, not for the person who wrote; the badge's title
  // below follows the same choice and has to stay in step.
  const isVerified = isChannel ? chat?.verified : row.sender?.verified;
  // A role without a colour still gets its label, drawn in `currentColor`.
  const roleColour = roleColor(senderRole?.color);
  return (
    // What doesn't fit beside the name goes out of sight: the name is what people look for.
    <div className="flex h-[1lh] flex-wrap items-center gap-x-2 overflow-hidden font-semibold *:max-w-full">
      <span className="flex items-center gap-1">
        <span style={{ "--c": nameColour } as CSSProperties} className="ink truncate">
          {senderName}
        </span>
        {isVerified && (
          <VerifiedBadge
            title={translate(
              isChannel ? "ulmera.common.verifiedChat" : "ulmera.common.verifiedUser",
            )}
          />
        )}
      </span>
      {senderRole && (
        <span
          style={{ "--c": roleColour ?? "currentColor" } as CSSProperties}
          className="ink truncate rounded-sm ink-ground px-1.5 text-2xs"
        >
          {senderRole.name}
        </span>
      )}
      {isBot && !isChannel && (
        <span className="ml-auto font-normal text-muted-foreground">
          {translate("ulmera.middle.bubble.botTag")}
        </span>
      )}
    </div>
  );
}

type ReplyProps = { row: MessageRow; isOut: boolean; onJumpToMessage: (msgId: bigint) => void };

function Reply({ row, isOut, onJumpToMessage }: ReplyProps) {
  const { stores } = ulmera();
  const { message, replyOriginal, replyPoll, replyTodo } = row;
  // The last argument compares previews by content, so a rebuilt but equal one doesn't count as a
  // change. Null is checked first because there may be no preview, and `isSameRecord` is to get
  // two objects.
  const preview = useDerived(
    () => {
      const texts = {
        pollQuestion: replyPoll?.question?.text,
        todoTitle: replyTodo?.title?.text,
      };
      return buildQuotePreview(message.reply, replyOriginal, stores.users, stores.files, texts);
    },
    [message, replyOriginal, replyPoll, replyTodo, stores],
    (a, b) => a === b || (a !== null && b !== null && isSameRecord(a, b)),
  );
  // A constant, so that the check for a value still holds inside the click handler. An id of 0 is
  // falsy like a missing one: the preview then shows but can't be clicked.
  const msgId = message.reply?.toMsgId;
  // Has to stay below `useDerived`, as hooks must run in the same order on each render.
  if (!preview) return null;
  return (
    <ReplyPreviewBlock
      data={preview}
      isOut={isOut}
      accentColor={senderNameColor(uuidToString(replyOriginal?.senderUserId))}
      onClick={msgId ? () => onJumpToMessage(msgId) : undefined}
    />
  );
}
