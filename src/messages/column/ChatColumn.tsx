/*
 * Assembles an opened chat from hooks that share one target: opening, history, jumps, message
 * actions, writing and selection. Their results go to the header, the message list and the bottom
 * area, which know of each other only through what is passed here. Header and bottom area float
 * over the list, so the list receives refs to both. The key joins chat and list position, so a
 * change of either mounts the column anew and drops the state of the former one. A selection is
 * made in the list, while its bar is built here and shown by the header.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useMemo, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { messageKey } from "@/client/world/message-key";
import type { CapabilityVariant } from "@/derived/messages/capabilities";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { useChatCapabilities } from "@/derived/messages/use-capabilities";
import { isSameList } from "@/lib/same";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { listKey } from "@/shell/navigation/scroll-positions";
import { selectChat } from "@/shell/navigation/select-chat";
import { openForward } from "@/shell/requests/messages";
import { useTaken } from "@/shell/requests/request";
import { CHAT_COLUMN_FEATURES, type ChatColumnProps } from "@/shell/slots/chat-column";
import { dmPeerId } from "@/text/chat-names";
import { cn } from "@/ui/cn";
import { useEscape } from "@/ui/history/escape";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { SeenSince } from "@/widgets/header-strip/SlidingStrip";
import { useMessageActions, useWriting } from "../list/entry";
import { BottomArea } from "./BottomArea";
import { ColumnHeader } from "./ColumnHeader";
import { ColumnMessages } from "./ColumnMessages";
import { useFileDrop } from "./DropOverlay";
import { shownTimelineId } from "./opening";
import { PartMounts } from "./parts";
import { SelectionBar } from "./SelectionBar";
import { useHistory } from "./use-history";
import { useJumps } from "./use-jumps";
import { useOpening } from "./use-opening";
import { useSearchKey } from "./use-search-key";
import { useSelection } from "./use-selection";

/**
 * The islands over the messages. Solid: to blur what scrolls beneath would cost every other frame
 * where no graphics card helps. Nothing shows in the narrow gap between them and the edge.
 */
const overMessages = [
  "absolute inset-x-0 isolate z-(--level-float)",
  "[&_.floating-island]:bg-island [&_.floating-island]:backdrop-filter-none",
  "before:absolute before:inset-x-0 before:-z-1 before:h-5 before:bg-chat-background",
];

/** A chat: its head, its messages and where the user writes. */
export function ChatColumn(props: ChatColumnProps) {
  // What is answered, selected or marked belongs to one chat.
  return <OpenChat key={`${props.target.chatId} ${listKey(props.target)}`} {...props} />;
}

/**
 * Hooks run here in order of need: jumps take loadAround from the history, and writing takes
 * jumpTo and remove from jumps and actions. Moving one above its source would read a constant
 * before it is set.
 */
function OpenChat({ target, chat, variant = "full", isPeek = false, ...props }: ChatColumnProps) {
  // The later spread wins, so a caller names just the features that it changes. With
  // props.features absent, the defaults stand as they are.
  const features = { ...CHAT_COLUMN_FEATURES, ...props.features };
  const { chatId, timelineId } = target;
  const isMain = variant === "full";
  const { seenSince, isAwaited } = useOpening(target);
  // Besides the chat's capabilities this covers a deleted peer, so everything below must read caps
  // and not ask useChatCapabilities again.
  const caps = useColumnCapabilities(target, chat, variant);
  const history = useHistory(timelineId);
  // The target holds its timeline id as a string, the chat holds a UUID that must be converted
  // before the two can be compared. A target on some other timeline of the chat gives false.
  const isMainTimeline = timelineId === uuidToString(chat.timelineId);
  const jumps = useJumps({ chatId, timelineId, isMainTimeline, loadAround: history.loadAround });
  const actions = useMessageActions(timelineId);
  const writing = useWriting({ target, jumpTo: jumps.jumpTo, remove: actions.remove });
  const selection = useSelection();
  // May be missing, in which case the selection bar gets no forward action.
  const forward = useTaken(openForward);
  // Bound to isActive, so that without a selection this handler does not take the key.
  useEscape("selection", selection.isActive, selection.clear);
  // A phone has no other key for it.
  useHistoryLayer(useWindowSizeClass() === "compact" && selection.isActive, selection.clear);
  // Only the full variant answers to the selected chat. In another variant, clearing the selection
  // of the page would close a chat that this column doesn't show.
  useEscape("chat", isMain, () => selectChat(null));
  useSearchKey(isMain ? chatId : null);
  const drop = useFileDrop(caps, writing.drop);
  // Both refs live as long as the column, so the memo below yields one object for its whole life.
  // A new literal on each render would look like a changed prop to the list.
  const [top, bottom] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)];
  const floating = useMemo(() => ({ top, bottom }), [top, bottom]);

  // A call's chat may be the only one on the page.
  const isAlone = useValue(shownTimelineId) === null;
  // The full variant brings the mounts itself. Another variant does so just while no timeline is
  // recorded as shown, so that the two don't both mount them on one page.
  const hasMounts = isMain || isAlone;

  // Count, deletion and forwarding work on these ids and not on selection.ids, which can still
  // name messages that are gone.
  const msgIds = useLeft(timelineId, selection.ids);
  // With three selected and all three deleted meanwhile, the list is empty and the selection ends
  // without a request. If removeAll gives a falsy result, the selection stays and the user can try
  // again.
  const deleteSelected = async () => {
    if (msgIds.length === 0 || (await actions.removeAll(msgIds))) selection.clear();
  };
  // The selection isn't cleared here: it goes along as afterForward and lasts until the taker of
  // the request calls it. An empty list has nothing to forward and ends the selection at once.
  const forwardSelected = () => {
    if (msgIds.length === 0) selection.clear();
    else forward?.({ timelineId, msgIds, afterForward: selection.clear });
  };
  // False while nothing is selected, which React draws as nothing. The bar reaches the page only
  // through ColumnHeader, which is why canSelect further down depends on the same entityHeader
  // feature.
  const selectionBar = selection.isActive && (
    <SelectionBar
      count={msgIds.length}
      onClear={selection.clear}
      onDelete={() => void deleteSelected()}
      onForward={forward && caps.canForward ? forwardSelected : undefined}
    />
  );
  return (
    <section
      className={cn("relative flex min-h-0 min-w-0 flex-1 flex-col", isMain && "grain")}
      {...(caps.canSend && drop.handlers)}
    >
      <div ref={top} className={cn("top-0 before:top-0", overMessages)}>
        {!features.entityHeader ? (
          props.headerSlot
        ) : (
          <SeenSince value={seenSince}>
            <ColumnHeader
              {...{ chat, target, features, isPeek, selectionBar }}
              jumpTo={jumps.jumpTo}
              selectMessages={selection.begin}
            />
          </SeenSince>
        )}
      </div>
      <ColumnMessages
        {...{ target, caps, floating, history, actions, selection, isPeek, ...jumps }}
        className={isAwaited ? "invisible" : undefined}
        canSelect={features.entityHeader}
        onReply={writing.reply}
        onEdit={writing.edit}
      />
      <div
        ref={bottom}
        className={cn(
          "bottom-0 before:bottom-0 px-(--island-pad) pb-[max(var(--island-pad),var(--safe-bottom))]",
          overMessages,
        )}
      >
        <BottomArea {...{ chat, isPeek, target, caps, ...writing.composer }} />
      </div>
      {caps.canSend && drop.overlay}
      {hasMounts && <PartMounts />}
    </section>
  );
}

/** What is left of the selected messages: one that somebody deleted would hold up all others. */
function useLeft(timelineId: string, selected: ReadonlySet<string>): readonly bigint[] {
  // Selected ids are strings and become bigint before the lookup, as the key is made of timeline
  // and numeric id. With "5" and "7" selected and 7 among the deleted, the result is [5n]. Each
  // run builds a new array, so isSameList is given to compare by content instead of identity.
  const { deletedMessages } = ulmera().stores;
  return useDerived(
    () =>
      [...selected]
        .map(BigInt)
        .filter((msgId) => !deletedMessages.has(messageKey(timelineId, msgId))),
    [timelineId, selected, deletedMessages],
    isSameList,
  );
}

/** Nobody writes to somebody who is gone. */
function useColumnCapabilities(target: ComposerTarget, chat: Chat, variant: CapabilityVariant) {
  // Takes away canSend alone and leaves the other capabilities as they were. OpenChat reads
  // canSend for the drop handlers and their overlay too, so dropping files stops along with
  // writing.
  const { stores } = ulmera();
  const caps = useChatCapabilities(target, chat, variant);
  const peer = useRow(stores.users, dmPeerId(chat, useValue(stores.selfId)));
  // The kind is checked as well as the peer, and a peer whose row isn't there doesn't count as
  // gone: only a row with deleted set to true does.
  const isGone = chat.kind === ChatKind.DIRECT && peer?.deleted === true;
  // Unless the peer is gone, the very object from useChatCapabilities is passed on. The memo keeps
  // the changed copy from being made anew on each render.
  return useMemo(() => (isGone ? { ...caps, canSend: false } : caps), [caps, isGone]);
}
