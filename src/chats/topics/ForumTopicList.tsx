import { MessageSquareText } from "lucide-react";
import { useCallback, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useForumTopicRows } from "@/derived/chats/chat-list";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { useListNavigation } from "@/shell/navigation/list-navigation";
import { navigationState } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { holdsSought } from "@/text/holds-sought";
import { EmptyState } from "@/ui/controls/EmptyState";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { ListMenu } from "@/widgets/ListMenu";
import { type RowScroller, VirtualRows } from "@/widgets/VirtualRows";
import { ForumTopicRow } from "./ForumTopicRow";
import { topicMenu } from "./topic-menu";

const overscan = 8;

/** The topics of a forum: pinned ones, then the last active ones. */
export function ForumTopicList({ forumId }: { forumId: string }) {
  const t = useTranslate();
  const query = useDerived(() => navigationState.get().searchQuery.trim(), []);
  const all = useForumTopicRows(ulmera(), forumId);
  const rows = query === "" ? all : all.filter(({ title }) => holdsSought(title, query));
  const selectedId = useDerived(() => navigationState.get().selectedChatId, []);
  const highlightedId = useDerived(() => navigationState.get().navHighlightKey, []);
  const confirm = useConfirm();
  const menuOf = useCallback((topicId: string) => topicMenu(topicId, confirm), [confirm]);
  const list = useRef<RowScroller>(null);
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  useListNavigation({
    keys: rows.map(({ chatId }) => chatId),
    scrollToIndex: (index) => list.current?.scrollToIndex(index),
    open: selectChat,
  });
  if (rows.length === 0) {
    const what = query === "" ? "noTopicsYet" : "noTopicsFound";
    const title = t(`ulmera.left.forumTopics.${what}`);
    return <EmptyState icon={<MessageSquareText />} title={title} className="m-auto" />;
  }
  return (
    <ListMenu menuOf={menuOf} className="flex min-h-0 flex-1 flex-col">
      <div
        ref={setScroller}
        className="min-h-0 flex-1 overflow-y-auto overscroll-contain py-1 pr-2"
      >
        {scroller && (
          <VirtualRows
            ref={list}
            scroller={scroller}
            count={rows.length}
            keyOf={(index) => rows[index]?.chatId ?? index}
            overscan={overscan}
          >
            {(index) => {
              const row = rows[index];
              return (
                row && (
                  <ForumTopicRow
                    row={row}
                    isSelected={row.chatId === selectedId}
                    isHighlighted={row.chatId === highlightedId && row.chatId !== selectedId}
                  />
                )
              );
            }}
          </VirtualRows>
        )}
      </div>
    </ListMenu>
  );
}
