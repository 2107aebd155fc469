/*
 * Shows the pinned messages of a chat in the side panel and closes the panel when none are left.
 * The rows combine the pins, the chat's own list and the loaded window, so unpinning in the chat
 * takes effect here too. Polls and lists whose content is missing are requested, and they reach
 * the rows through the window.
 */
import { Pin } from "lucide-react";
import { useEffect, useRef } from "react";
import { ulmera } from "@/client/current-client";
import type { MessageRow } from "@/derived/messages/message-row";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { timelineRows } from "@/derived/messages/timeline-rows";
import { useChatCapabilities } from "@/derived/messages/use-capabilities";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { jumpInChat } from "@/shell/navigation/jump-in-chat";
import { useShownChat } from "@/shell/navigation/peeks";
import { clearRightPanel } from "@/shell/navigation/right-panel";
import { type ChatRef, chatRefOf } from "@/text/chat-names";
import { MessageList, useMessageActions } from "../../list/entry";
import { PanelHeader } from "../PanelHeader";
import { sideList } from "../side-list";
import { pinnedRows, unknownLists } from "./pinned-rows";

type Props = { chatId: string; activeMsgId?: bigint };

/** All pinned messages of a chat. */
export function PinnedBody({ chatId, activeMsgId }: Props) {
  const target = chatRefOf(useShownChat(chatId));
  // The key makes React start afresh for another chat, so rows remembered for one never serve as
  // the earlier rows of the next.
  return target && <Pinned key={chatId} target={target} activeMsgId={activeMsgId ?? null} />;
}

function Pinned({ target, activeMsgId }: { target: ChatRef; activeMsgId: bigint | null }) {
  const translate = useTranslate();
  const client = ulmera();
  const { chatId, timelineId } = target;
  const caps = useChatCapabilities(target, useShownChat(chatId), "full");
  const actions = useMessageActions(timelineId);
  // Holds the result of the last run. `pinnedRows` compares against it and hands back unchanged
  // rows as the same objects, so it must be updated on each run.
  const last = useRef<readonly MessageRow[]>([]);
  const rows = useDerived(
    () => {
      const { users, selfId, windows } = client.stores;
      const pinned = pinnedByTimeline.get(timelineId)?.messages ?? [];
      const listed = timelineRows(client, timelineId).get();
      const known = { users, selfId: selfId.get(), window: windows.get(timelineId) };
      last.current = pinnedRows(pinned, listed, known, last.current);
      return last.current;
    },
    [client, timelineId],
    isSameList,
  );
  // Loading around the message brings its poll or list into the window. The rows are then derived
  // again, and the id drops out of `unknownLists`.
  useEffect(() => {
    for (const msgId of unknownLists(rows)) void client.timeline.ensureAround(timelineId, msgId);
  }, [client, timelineId, rows]);
  // The comparison with `false` matters: without an entry the value is undefined, which means not
  // known yet, and the panel must not close on that.
  const isKnownEmpty = useRow(pinnedByTimeline, timelineId)?.loading === false && rows.length === 0;
  useEffect(() => {
    if (isKnownEmpty) clearRightPanel();
  }, [isKnownEmpty]);
  return (
    <>
      <PanelHeader
        icon={Pin}
        title={translate("ulmera.middle.pinned.title")}
        subtitle={translate("ulmera.middle.pinned.count", { count: rows.length })}
        onClose={clearRightPanel}
        hasNoBack
      />
      <MessageList
        {...sideList}
        pinnedMode
        rows={rows}
        target={target}
        caps={caps}
        activeMessageId={activeMsgId}
        onTogglePin={actions.togglePin}
        onDelete={(row) => void actions.remove(row)}
        // What a pinned message answers stands in the chat.
        onJumpToMessage={(msgId) => jumpInChat(timelineId, msgId)}
      />
    </>
  );
}
