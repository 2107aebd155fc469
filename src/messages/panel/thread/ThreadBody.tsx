/*
 * Shows one thread beside a chat: header, message list and composer. The rows come from the
 * timeline's store, narrowed by the root message, while loading is started elsewhere and seen here
 * through `threadLoading`. Replying, editing and deleting go through `useWriting`, which gets this
 * component's own `remove`, so that a thread left without replies closes its panel.
 */
import { MessageSquareText } from "lucide-react";
import { useCallback, useMemo, useRef } from "react";
import { ulmera } from "@/client/current-client";
import type { MessageRow } from "@/derived/messages/message-row";
import { threadKey, threadLoading } from "@/derived/messages/thread-loading";
import { timelineRows, useTimelineRows } from "@/derived/messages/timeline-rows";
import { useChatCapabilities } from "@/derived/messages/use-capabilities";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { useShownChat } from "@/shell/navigation/peeks";
import { clearRightPanel } from "@/shell/navigation/right-panel";
import { listKey } from "@/shell/navigation/scroll-positions";
import { composerSlot } from "@/shell/slots/composer";
import { Slot } from "@/shell/slots/slot";
import { type ChatRef, chatRefOf } from "@/text/chat-names";
import { MessageList, useMessageActions, useWriting } from "../../list/entry";
import { PanelHeader } from "../PanelHeader";
import { sideList } from "../side-list";
import { mayMarkReply } from "./read-thread";
import { useThreadJumps } from "./use-thread-jumps";

type Props = { chatId: string; rootMsgId: bigint };

/** A message and what people answered to it, with a place to answer. */
export function ThreadBody({ chatId, rootMsgId }: Props) {
  const target = chatRefOf(useShownChat(chatId));
  // What is answered or changed belongs to one thread.
  return target && <Thread key={`${chatId} ${rootMsgId}`} {...target} rootMsgId={rootMsgId} />;
}

/**
 * The root, service actions and deleted messages don't count as replies.
 */
const isReply = ({ msgId, message }: MessageRow, rootMsgId: bigint) =>
  msgId !== rootMsgId && !message.action && !message.isDeleted;

function Thread({ chatId, timelineId, rootMsgId }: ChatRef & { rootMsgId: bigint }) {
  const translate = useTranslate();
  const client = ulmera();
  // Kept the same between renders, since hooks and the list below receive it.
  const target = useMemo(
    () => ({ chatId, timelineId, threadRootMsgId: rootMsgId }),
    [chatId, timelineId, rootMsgId],
  );
  const caps = useChatCapabilities(target, useShownChat(chatId), "minimal");
  const rows = useTimelineRows(client, timelineId, rootMsgId);
  const isLoading = useRow(threadLoading, threadKey(timelineId, rootMsgId)) ?? false;
  const summary = rows.find(({ msgId }) => msgId === rootMsgId)?.threadMeta;
  // The count that comes with the root wins, even when it is 0. Without it the loaded replies are
  // counted: a root, two replies and a deleted one give 2.
  const count = summary?.replyCount ?? rows.filter((row) => isReply(row, rootMsgId)).length;
  const actions = useMessageActions(timelineId, rootMsgId);
  const remove = useCallback(
    async (row: MessageRow) => {
      const isGone = (await actions.remove(row)) && row.msgId > 0n;
      // Read from the store after the wait, because `rows` is from an earlier render. The removed
      // row may still be listed there, so it is left out by its key. If the root is removed while
      // replies remain, the panel stays open.
      const left = timelineRows(client, timelineId, rootMsgId).get();
      const hasOthers = left.some((other) => other.key !== row.key && isReply(other, rootMsgId));
      if (isGone && !hasOthers) clearRightPanel();
    },
    [actions, client, timelineId, rootMsgId],
  );
  const writing = useWriting({ target, remove });
  // Reading to reply 13 when 10 was the last read looks at 12 and 11 first; if either is unknown,
  // or an unread message of somebody else in the main list, nothing is marked.
  const markRead = (msgId: bigint) => {
    if (mayMarkReply(client.stores, timelineId, msgId)) actions.markRead(msgId);
  };
  const bottom = useRef<HTMLDivElement>(null);
  const floating = useMemo(() => ({ bottom }), []);
  // `sideList` is spread first: the jumps and handlers after it replace its empty ones. In another
  // order, replying or deleting would do nothing.
  return (
    <>
      <PanelHeader
        icon={MessageSquareText}
        title={translate("ulmera.middle.thread.title")}
        subtitle={translate("ulmera.middle.thread.count", { count })}
        onClose={clearRightPanel}
      />
      <div className="relative flex min-h-0 flex-1 flex-col">
        <MessageList
          {...sideList}
          {...useThreadJumps(listKey(target), isLoading)}
          threadMode
          target={target}
          caps={caps}
          floating={floating}
          isLoading={isLoading}
          onReadTo={markRead}
          onReply={writing.reply}
          onEdit={writing.edit}
          onDelete={(row) => void remove(row)}
          onReactToggle={actions.toggleReaction}
        />
        <div
          ref={bottom}
          className="absolute inset-x-0 bottom-0 z-(--level-float) px-(--island-pad) pb-(--island-pad)"
        >
          {caps.canSend && (
            <Slot
              of={composerSlot}
              target={target}
              caps={caps}
              {...writing.composer}
              // Beside a chat the arrow only moves the caret.
              onEditLast={undefined}
            />
          )}
        </div>
      </div>
    </>
  );
}
