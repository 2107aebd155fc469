/*
 * Shows what of one kind was shared in a chat, narrowed by a search. The stored content, the
 * loaded window and the deletions are merged into `items`, the query reduces them to `found`, and
 * that goes to the media grid or to a virtual list of rows. More is loaded when the end of the
 * list is reached, or by `useLoadingWhileEmpty` when there is no row at all. What arrives comes
 * back through the store and runs the same path again.
 */
import { useEffect } from "react";
import { ulmera } from "@/client/current-client";
import { messageKey } from "@/client/world/message-key";
import type { ContentTabId } from "@/derived/messages/content-kinds";
import {
  loadMoreSharedContent,
  type SharedContent,
  sharedContentKey,
  sharedContentStore,
} from "@/derived/messages/shared-content";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import type { InfoTabProps } from "@/shell/info-tabs";
import { jumpInChat } from "@/shell/navigation/jump-in-chat";
import { EmptyState } from "@/ui/controls/EmptyState";
import { Spinner } from "@/ui/controls/Spinner";
import { SectionSearch } from "@/widgets/SectionSearch";
import { VirtualRows } from "@/widgets/VirtualRows";
import { useSearch } from "../use-search";
import { contentIcons } from "./content-icons";
import { MediaGrid } from "./MediaGrid";
import { SHARED_GRID_METRICS } from "./media-grid";
import { SharedRow } from "./SharedRow";
import { isFound, isSameItem, type SharedItem, sharedItems } from "./shared-items";

type Props = InfoTabProps & { tab: ContentTabId };

/**
 * Equal lengths are checked first, so `b[index]` exists for each index and the cast holds.
 */
const areSameItems = (a: readonly SharedItem[], b: readonly SharedItem[]) =>
  a.length === b.length && a.every((item, index) => isSameItem(item, b[index] as SharedItem));

/** What of one kind was shared in a chat. It grows while somebody looks at its end. */
export function SearchTab({ tab, timelineId, scroller, width, onBeforeJump }: Props) {
  const { windows, files, deletedMessages } = ulmera().stores;
  const content = useRow(sharedContentStore, sharedContentKey(timelineId, tab));
  // The media tab returns before `TabSearch` is drawn, so only the other kinds show this field.
  const { query, field } = useSearch();
  const items = useDerived(
    () =>
      sharedItems(tab, content, windows.get(timelineId), files, (msgId) =>
        deletedMessages.has(messageKey(timelineId, msgId)),
      ),
    [tab, content, timelineId, windows, files, deletedMessages],
    areSameItems,
  );
  // With an empty query the list itself is passed on, without a look at each item.
  const found = useDerived(
    () => (query === "" ? items : items.filter((item) => isFound(item, query, files))),
    [items, query, files],
    areSameItems,
  );
  // `onBeforeJump` has to run ahead of the jump, while the panel is still as it was.
  const jumpTo = (msgId: bigint) => {
    onBeforeJump?.();
    jumpInChat(timelineId, msgId);
  };
  const paging = {
    onEnd: () => loadMoreSharedContent(timelineId, tab),
    nextPage: content?.cursor,
  };
  // It counts what was found, not what was loaded: when a query matches nothing so far, further
  // pages are fetched until something matches or no cursor is left.
  useLoadingWhileEmpty(found.length, content, paging.onEnd);

  if (tab === "media") {
    return found.length === 0 ? (
      <NothingShared tab={tab} loading={content?.loading} />
    ) : (
      <MediaGrid items={found} scroller={scroller} width={width} {...paging} />
    );
  }
  return (
    <div className="flex flex-1 flex-col px-4">
      <TabSearch tab={tab} {...field} />
      {found.length === 0 ? (
        <NothingShared tab={tab} loading={content?.loading} />
      ) : (
        <VirtualRows
          scroller={scroller}
          count={found.length}
          heightOf={() => SHARED_GRID_METRICS.listRowHeight}
          keyOf={(index) => String(found[index]?.message.msgId)}
          overscan={SHARED_GRID_METRICS.overscan}
          {...paging}
        >
          {(index) => {
            // There may be no item at an index, and then nothing is drawn.
            const item = found[index];
            return (
              item && <SharedRow tab={tab} item={item} timelineId={timelineId} onJump={jumpTo} />
            );
          }}
        </VirtualRows>
      )}
    </div>
  );
}

/** Goes on looking while no row is there whose end could be reached. */
function useLoadingWhileEmpty(
  count: number,
  content: SharedContent | undefined,
  loadMore: () => void,
): void {
  // Without content there is no cursor either, so this never asks for the first page by itself. A
  // page under way also holds it back.
  const isLooking = count === 0 && !!content?.cursor && !content.loading;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each page
  useEffect(() => {
    // The cursor is a dependency because `isLooking` may stay true from one page to the next.
    // `loadMore` is left out, since it is a new function at each render and would start the effect
    // each time.
    if (isLooking) loadMore();
  }, [isLooking, content?.cursor]);
}

type ListTab = Exclude<ContentTabId, "media">;

function TabSearch({
  tab,
  ...field
}: { tab: ListTab } & Omit<Parameters<typeof SectionSearch>[0], "placeholder">) {
  const translate = useTranslate();
  return (
    <div className="mb-1">
      <SectionSearch {...field} placeholder={translate(`ulmera.right.info.searchIn.${tab}`)} />
    </div>
  );
}

function NothingShared({ tab, loading = false }: { tab: ContentTabId; loading?: boolean }) {
  const translate = useTranslate();
  // Nothing is called empty while a page is loading, as that page may still bring something.
  if (loading) return <Spinner className="mx-auto my-8 size-6 text-muted-foreground" />;
  const Icon = contentIcons[tab];
  return <EmptyState icon={<Icon />} title={translate(`ulmera.right.info.empty.${tab}`)} />;
}
