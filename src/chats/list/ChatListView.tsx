import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { MessagesSquare } from "lucide-react";
import {
  type FocusEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from "react";
import { ulmera } from "@/client/current-client";
import { useFolderRows } from "@/derived/chats/chat-list";
import type { ChatListRow } from "@/derived/chats/chat-list-row";
import { usePresenceOf } from "@/derived/people/use-presence-of";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { useListNavigation } from "@/shell/navigation/list-navigation";
import { navigationState } from "@/shell/navigation/navigation-state";
import { cn } from "@/ui/cn";
import { EmptyState } from "@/ui/controls/EmptyState";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { ListMenu } from "@/widgets/ListMenu";
import { ChatListItem, openRow } from "./ChatListItem";
import { chatMenu } from "./chat-menu";

const usualHeight = 76;
const overscan = 8;
/** The button for new chats covers nothing of the last row, nor of one that the keyboard reaches. */
const freeBelow = 80;
/** For the focus ring of the highest row. */
const ringRoom = 4;

type Props = { folderId: string | null; isMinimized: boolean };

/** The rows of a chat that the list draws in another way. */
const useMarkedRows = () =>
  useDerived(
    () => {
      const { forumId, navHighlightKey, selectedChatId } = navigationState.get();
      return { forumId, navHighlightKey, selectedChatId };
    },
    [],
    (a, b) =>
      a.forumId === b.forumId &&
      a.navHighlightKey === b.navHighlightKey &&
      a.selectedChatId === b.selectedChatId,
  );

/** The chats of a folder, with the menu that their rows share. */
export function ChatListView({ folderId, isMinimized }: Props) {
  const translate = useTranslate();
  const rows = useFolderRows(ulmera(), folderId);
  const confirm = useConfirm();
  const menuOf = useCallback((chatId: string) => chatMenu(chatId, confirm), [confirm]);
  if (rows.length === 0) {
    const title = translate("ulmera.left.chatList.noChats");
    return isMinimized ? null : (
      <EmptyState icon={<MessagesSquare />} title={title} className="m-auto" />
    );
  }
  return (
    <ListMenu menuOf={menuOf} className="flex min-h-0 flex-1 flex-col">
      <RowsInView rows={rows} isMinimized={isMinimized} />
    </ListMenu>
  );
}

type RowsProps = { rows: readonly ChatListRow[]; isMinimized: boolean };

const chatIdAt = ({ target }: FocusEvent): string | null =>
  target.closest("[data-left-peer-key]")?.getAttribute("data-left-peer-key") ?? null;

/**
 * Only the rows in view are there, and the one that has the focus: news may take it far away, and the
 * keyboard would be nowhere. Scrolling draws nothing but those that come.
 */
function RowsInView({ rows, isMinimized }: RowsProps) {
  const { forumId, navHighlightKey, selectedChatId } = useMarkedRows();
  const scroller = useRef<HTMLDivElement>(null);
  const [focusedId, setFocusedId] = useState<string | null>(null);
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => usualHeight,
    getItemKey: (index) => rows[index]?.chatId ?? `dialog-${index}`,
    overscan,
    rangeExtractor(range) {
      const focused = focusedId ? rows.findIndex(({ chatId }) => chatId === focusedId) : -1;
      const inView = defaultRangeExtractor(range);
      if (focused < 0 || inView.includes(focused)) return inView;
      // In the order of the list, which Tab follows.
      return [...inView, focused].sort((a, b) => a - b);
    },
    paddingStart: ringRoom,
    scrollPaddingStart: ringRoom,
    paddingEnd: freeBelow,
    scrollPaddingEnd: freeBelow,
  });
  const inView = virtualizer.getVirtualItems();
  usePresenceOf(inView.flatMap(({ index }) => uuidToString(rows[index]?.peerUser?.id) ?? []));
  const navigation = useMemo(
    () => ({
      keys: rows.map(({ chatId }) => chatId),
      scrollToIndex: (index: number) => virtualizer.scrollToIndex(index),
      open(chatId: string) {
        const row = rows.find((one) => one.chatId === chatId);
        if (row) openRow(row);
      },
    }),
    [rows, virtualizer],
  );
  const showSelected = useEffectEvent((chatId: string) => {
    const index = rows.findIndex((row) => row.chatId === chatId);
    const place = virtualizer.measurementsCache[index];
    const { scrollTop = 0, clientHeight = 0 } = scroller.current ?? {};
    const isInView = place && place.end > scrollTop && place.start < scrollTop + clientHeight;
    if (!place || isInView) return;
    // Notifications may leave the list no room: it is to stand there whole when they have gone.
    const hasRoom = clientHeight > place.size;
    virtualizer.scrollToIndex(index, { align: hasRoom ? "center" : "start" });
  });
  // Whoever presses a row sees it; a link may open any chat.
  useEffect(() => {
    if (selectedChatId) showSelected(selectedChatId);
  }, [selectedChatId]);
  // While the topics of a forum are open, the keyboard is in their list.
  useListNavigation(isMinimized ? null : navigation);

  return (
    <div
      ref={scroller}
      className={cn(
        "min-h-0 flex-1 scroll-pt-1 scroll-pb-20 overflow-y-auto overscroll-contain",
        isMinimized ? "pl-1" : "px-2",
      )}
    >
      <ul
        className="relative"
        style={{ height: virtualizer.getTotalSize() }}
        onFocus={(event) => setFocusedId(chatIdAt(event))}
        onBlur={() => setFocusedId(null)}
      >
        {inView.map(({ index, key, start }) => {
          const row = rows[index];
          if (!row) return null;
          const { chatId } = row;
          return (
            <li
              key={key}
              ref={virtualizer.measureElement}
              data-index={index}
              aria-setsize={rows.length}
              aria-posinset={index + 1}
              className="absolute inset-x-0 top-0"
              style={{ transform: `translateY(${start}px)` }}
            >
              <ChatListItem
                row={row}
                isSelected={chatId === selectedChatId || chatId === forumId}
                isHighlighted={chatId === navHighlightKey && chatId !== selectedChatId}
                isMinimized={isMinimized}
              />
            </li>
          );
        })}
      </ul>
    </div>
  );
}
