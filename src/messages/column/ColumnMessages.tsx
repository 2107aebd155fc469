/*
 * Connects the message list with the history, jumps, actions and selection that the column owns.
 * Read state is subscribed to here and not in the column, so a new unread count redraws the list
 * alone. What needs adapting is taken out of the props, and the rest goes to MessageList under the
 * same names. Calls that return promises are voided, as nothing here waits for them.
 */
import { ulmera } from "@/client/current-client";
import { albumOf } from "@/derived/messages/album";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import type { MessageRow } from "@/derived/messages/message-row";
import { timelineRows } from "@/derived/messages/timeline-rows";
import { useRow } from "@/lib/store/hooks";
import { type FloatingEnds, type MessageActions, MessageList } from "../list/entry";
import { type History, useHistoryState } from "./use-history";
import type { Jumps } from "./use-jumps";
import type { Selection } from "./use-selection";

/**
 * What isn't named in the parameters below lands in view and so in MessageList. A new prop that is
 * meant for this component alone has to be taken out there.
 */
type Props = Jumps & {
  target: ComposerTarget;
  caps: ChatCapabilities;
  floating: FloatingEnds;
  history: History;
  actions: MessageActions;
  selection: Selection;
  /** There is a bar for what was selected. */
  canSelect: boolean;
  className?: string;
  /** Only members have read anything. */
  isPeek: boolean;
  onReply: (row: MessageRow) => void;
  onEdit: (row: MessageRow) => void;
};

/** The messages of the open chat. What comes and goes in them draws nothing else of the column. */
export function ColumnMessages({
  history,
  actions,
  selection,
  canSelect,
  isPeek,
  jump,
  jumpTo,
  ...view
}: Props) {
  const { timelineId } = view.target;
  const readState = useRow(ulmera().stores.readStates, timelineId);
  const mentionId = readState?.firstUnreadMentionMsgId;
  // An album is toggled as a whole: clicking one picture selects its siblings too. For rows with
  // ids 0, 12 and 13 the selection gets "12" and "13"; if no row has a positive id, nothing
  // happens.
  const toggle = (row: MessageRow) => {
    const rows = albumOf(timelineRows(ulmera(), timelineId).get(), row);
    // What the service doesn't have has no id of its own.
    const ids = rows.filter(({ msgId }) => msgId > 0n).map(({ msgId }) => String(msgId));
    if (ids.length > 0) selection.toggle(ids);
  };
  // Loads around the last read message only if the window doesn't hold it yet. With 40 to 60
  // loaded and 12 last read, it loads around 12; with 45 last read it does nothing. An absent or
  // zero id means that nothing was read and ends here too. The window is read at the moment of the
  // call, without subscribing to it.
  const showLastRead = () => {
    const { lastReadMsgId } = readState ?? {};
    const { messages = [] } = ulmera().stores.windows.get(timelineId) ?? {};
    const isThere = messages.some(({ msgId }) => msgId === lastReadMsgId);
    if (lastReadMsgId && !isThere) void history.loadAround(lastReadMsgId);
  };
  return (
    <MessageList
      {...view}
      {...useHistoryState(timelineId, history)}
      onLoadOlder={history.loadOlder}
      onLoadNewer={history.loadNewer}
      onJumpToTail={history.jumpToTail}
      activeMessageId={jump?.msgId ?? null}
      jumpNonce={jump?.nonce}
      lastReadMsgId={readState?.lastReadMsgId ?? 0n}
      unreadCount={readState?.unreadCount}
      unreadMentionsCount={readState?.unreadMentionsCount}
      onReadMentions={() => mentionId !== undefined && void jumpTo(mentionId)}
      onLeftBehind={showLastRead}
      onReadTo={isPeek ? undefined : actions.markRead}
      selectedMessageIds={selection.ids}
      isSelectionMode={selection.isActive}
      onSelectRange={canSelect ? selection.replace : undefined}
      onToggleSelected={toggle}
      onDelete={(row) => void actions.remove(row)}
      onTogglePin={actions.togglePin}
      onReactToggle={actions.toggleReaction}
      onJumpToMessage={(msgId) => void jumpTo(msgId)}
    />
  );
}
