import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTimelineRows } from "@/derived/messages/timeline-rows";
import { useRow, useValue } from "@/lib/store/hooks";
import { isUuid } from "@/schema/ids";
import { useShownChat } from "@/shell/navigation/peeks";
import {
  listKey,
  savedScrollPosition,
  saveScrollPosition,
} from "@/shell/navigation/scroll-positions";
import type { MessageViewProps } from "@/shell/slots/message-bubble";
import { cn } from "@/ui/cn";
import { EmptyList, LoadOlderButton } from "./EmptyList";
import { FloatingButtons } from "./FloatingButtons";
import { rowsOfItem } from "./items";
import { ListRow } from "./ListRow";
import { MessageArea } from "./MessageArea";
import { NewMessageVoice } from "./NewMessageVoice";
import { useOneStop } from "./one-stop";
import { type ListElements, ListPlace } from "./place";
import { RowsFrame } from "./RowsFrame";
import { StickyDate } from "./StickyDate";
import { useAbsence } from "./use-absence";
import { useDragSelection } from "./use-drag-selection";
import { type FloatingEnds, useFloatingEnds } from "./use-floating-ends";
import { useIdleGrowth } from "./use-idle-growth";
import { useJump } from "./use-jump";
import { useListEdges } from "./use-list-edges";
import { useListOpening } from "./use-list-opening";
import { usePostViews } from "./use-post-views";
import { useCaughtUp, useReadAtOpening } from "./use-read-at-opening";
import { useReadMarks } from "./use-read-marks";
import { useShownItems } from "./use-shown-items";
import { useUnseen } from "./use-unseen";
import { useView } from "./use-view";
import { useWritten } from "./use-written";
import { type ListWindow, rangeOf } from "./window";

export type MessageListProps = Omit<MessageViewProps, "isWide"> & {
  /** Instead of the rows of the target's timeline or thread. */
  readonly rows?: readonly MessageRow[];
  /** How far the user has read; 0 when nothing. */
  readonly lastReadMsgId: bigint;
  /** Messages are on their way. */
  readonly isLoading: boolean;
  readonly isSearching?: boolean;
  /** Why there is nothing for the user to see here. */
  readonly refusal?: string;
  readonly hasOlder: boolean;
  readonly hasNewer: boolean;
  readonly onLoadOlder: () => void;
  readonly onLoadNewer?: () => void;
  /** Shows the newest part of the history, which isn't loaded. Answers whether that succeeded. */
  readonly onJumpToTail?: () => Promise<boolean>;
  /** The message to go to, which is marked then. */
  readonly activeMessageId: bigint | null;
  /** Another one for every jump, also to the same message. */
  readonly jumpNonce?: number;
  readonly unreadCount?: number;
  readonly unreadMentionsCount?: number;
  readonly unreadReactionsCount?: number;
  readonly onReadMentions?: () => void;
  readonly onReadReactions?: () => void;
  /** The user has seen the messages up to this one. */
  readonly onReadTo?: (msgId: bigint) => void;
  /** More came than fits the view, unseen: the list begins anew where the user stopped reading. */
  readonly onLeftBehind?: () => void;
  /** Several messages at once, by the text of their ids. */
  readonly onSelectRange?: (ids: readonly string[]) => void;
  /** The ids as text. */
  readonly selectedMessageIds: ReadonlySet<string>;
  readonly floating?: FloatingEnds;
  readonly className?: string;
};

/** The messages of a timeline, a thread or a panel, from the oldest to the newest. */
export function MessageList(props: MessageListProps) {
  const key = listKey(props.target);
  /** The list that was left behind, and how often: it begins at the first unread message again. */
  const [behind, setBehind] = useState({ key: "", times: 0 });
  const isLeftBehind = behind.key === key;
  const leaveBehind = () => {
    saveScrollPosition(key, { dist: 0 });
    props.onLeftBehind?.();
    setBehind({ key, times: behind.times + 1 });
  };
  // Another timeline is another list: it opens anew, and this one's place is kept.
  return (
    <OpenList
      key={isLeftBehind ? `${key} ${behind.times}` : key}
      {...props}
      isLeftBehind={isLeftBehind}
      onLeftBehind={leaveBehind}
    />
  );
}

type OpenListProps = MessageListProps & {
  readonly isLeftBehind: boolean;
  readonly onLeftBehind: () => void;
};

const noEnds: FloatingEnds = {};

function OpenList({ floating = noEnds, unreadCount = 0, ...props }: OpenListProps) {
  const { target, isLoading, isSearching = false, hasOlder, hasNewer, activeMessageId } = props;
  const { jumpNonce = 0, selectedMessageIds } = props;
  const { timelineId, threadRootMsgId } = target;
  // Rows of their own have another place than those of the timeline.
  const key = props.rows ? null : listKey(target);
  const [place] = useState(
    () => new ListPlace(key === null ? undefined : savedScrollPosition(key)),
  );
  const container = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const rowsElement = useRef<HTMLDivElement>(null);
  const [topEdge, bottomEdge] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)];
  const [spaces] = useState(makeSpaces);

  const ownRows = useTimelineRows(ulmera(), props.rows ? null : timelineId, threadRootMsgId);
  const chat = useShownChat(target.chatId);
  // In a thread and in a call everybody writes for themselves.
  const isBroadcast =
    chat?.kind === ChatKind.CHANNEL &&
    isUuid(chat.timelineId, timelineId) &&
    threadRootMsgId === undefined;
  const [readAtOpening, setReadAtOpening] = useReadAtOpening(props.lastReadMsgId, place);
  const [shown, setShown] = useShownItems(props.rows ?? ownRows, {
    lastReadMsgId: readAtOpening,
    isBroadcast,
    hasOlder,
    place,
    activeMessageId,
  });
  useCaughtUp(shown, hasNewer, () => setReadAtOpening(0n));
  useAbsence(shown, place, (msgId) => !props.rows && setReadAtOpening(msgId));
  const { items, window } = shown;
  const setWindow = useCallback(
    (next: ListWindow) => setShown((now) => ({ ...now, window: next })),
    [setShown],
  );

  useFloatingEnds(floating, spaces, place.settle);
  useLayoutEffect(() => {
    const elements = {
      container: container.current,
      content: content.current,
      rows: rowsElement.current,
      topSpace: spaces.top[0].current,
      bottomSpace: spaces.bottom[0].current,
    };
    const detach = place.attach(elements as ListElements);
    return () => {
      // Here the rows are still on the page.
      if (key !== null) saveScrollPosition(key, place.opensAt);
      detach();
    };
  }, [place, key, spaces]);
  const firstUnseen = useUnseen(shown, props);
  useWritten(timelineId, place);
  const toEnd = useListOpening(shown, setShown, {
    place,
    isLoading,
    hasNewer,
    onJumpToTail: props.onJumpToTail,
    activeMessageId,
    firstUnseen,
    onLeftBehind: props.onLeftBehind,
  });
  const markedId = useJump(shown, { place, activeMessageId, jumpNonce, onWindow: setWindow });
  useListEdges(shown, {
    place,
    container,
    top: topEdge,
    bottom: bottomEdge,
    isBusy: isLoading || isSearching,
    hasOlder,
    hasNewer,
    onLoadOlder: props.onLoadOlder,
    onLoadNewer: props.onLoadNewer,
    onWindow: setWindow,
  });
  useIdleGrowth(shown, place, setWindow);

  const lastMsgId = useRow(ulmera().stores.timelines, timelineId)?.lastMsgId ?? 0n;
  useReadMarks(shown, {
    place,
    isSearching,
    lastReadMsgId: props.lastReadMsgId,
    tailId: props.rows || threadRootMsgId !== undefined ? null : lastMsgId,
    isLeftBehind: props.isLeftBehind,
    onReadTo: props.onReadTo,
  });
  usePostViews(shown, place, timelineId);

  useDragSelection({ ...props, place, container, items });
  useOneStop(container);

  const view = useView({ ...props, isWide: useValue(place.isWide) });
  const { start, end } = rangeOf(window, items.length);
  const loadOlder = { isLoading, isSearching, onClick: props.onLoadOlder };
  return (
    <div className={cn("relative min-h-0 flex-1", props.className)}>
      <MessageArea ref={container} {...{ place, items, view, selectedMessageIds }}>
        {/* A chat stands on its newest message; a chosen few begin at the top. */}
        <div ref={content} className={cn("flex min-h-full flex-col", !props.rows && "justify-end")}>
          <div ref={spaces.top[0]} />
          <div ref={topEdge} className="h-px [overflow-anchor:none]" />
          {items.length === 0 ? (
            <EmptyList
              isLoading={isLoading}
              refusal={props.refusal}
              loadOlder={hasOlder ? loadOlder : null}
            />
          ) : (
            hasOlder && start === 0 && !isSearching && <LoadOlderButton {...loadOlder} />
          )}
          <RowsFrame place={place} shown={shown} rowsRef={rowsElement}>
            {items.slice(start, end).map((item) => {
              const rows = rowsOfItem(item);
              const last = rows.at(-1);
              const isUnread = last && !last.isOwn && last.msgId > props.lastReadMsgId;
              return (
                <ListRow
                  key={item.id}
                  item={item}
                  view={view}
                  isActive={rows.some(({ msgId }) => msgId === markedId)}
                  isSelected={
                    selectedMessageIds.size > 0 && selectedMessageIds.has(String(rows[0]?.msgId))
                  }
                  unreadMsgId={isUnread ? last.msgId : undefined}
                  isPost={
                    // What is sent later has numbers that aren't ids.
                    isBroadcast &&
                    !props.scheduledMode &&
                    item.kind === "message" &&
                    item.row.msgId > 0n
                  }
                />
              );
            })}
          </RowsFrame>
          <div ref={bottomEdge} data-middle-tail className="h-2 [overflow-anchor:none]" />
          <div ref={spaces.bottom[0]} />
        </div>
      </MessageArea>
      <NewMessageVoice items={items} isAtEnd={shown.isOpened && !hasNewer} />
      <div className="pointer-events-none absolute inset-0 flex flex-col">
        <div ref={spaces.top[1]} />
        <StickyDate place={place} />
        <div className="flex-1" />
        <FloatingButtons
          {...{ place, unreadCount, hasRows: items.length > 0, onToEnd: toEnd }}
          unreadMentionsCount={props.unreadMentionsCount ?? 0}
          unreadReactionsCount={props.unreadReactionsCount ?? 0}
          onReadMentions={props.onReadMentions}
          onReadReactions={props.onReadReactions}
        />
        <div ref={spaces.bottom[1]} />
      </div>
    </div>
  );
}

const emptyRef = (): RefObject<HTMLDivElement | null> => ({ current: null });

/** In the list itself, and in the layer over it. */
const makeSpaces = () =>
  ({ top: [emptyRef(), emptyRef()], bottom: [emptyRef(), emptyRef()] }) as const;
