/*
 * Lists a chat's threads with a search field and a button for more. The service's list in
 * `threadListStore` is merged with the thread data in the timeline window, and each entry gets a
 * title from its root message. The search then works on those titles alone. A click opens the
 * thread in the side panel and asks for a jump to its root.
 */
import type { ThreadMeta } from "@proto/ulmera/v1/domain/timeline_pb";
import { MessageSquareText } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { loadedMessage } from "@/client/world/timeline-window";
import { loadMoreThreads, threadListStore } from "@/derived/messages/thread-list";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import type { InfoTabProps } from "@/shell/info-tabs";
import { requestJump } from "@/shell/navigation/jump-request";
import { openThreadPanel } from "@/shell/navigation/right-panel";
import { formatShortDateTime } from "@/text/dates";
import { holdsSought } from "@/text/holds-sought";
import { lastMessagePreview } from "@/text/previews";
import { EmptyState } from "@/ui/controls/EmptyState";
import { Spinner } from "@/ui/controls/Spinner";
import { SectionSearch } from "@/widgets/SectionSearch";
import { joined } from "../joined";
import { PanelRowButton } from "../PanelRowButton";
import { ShowMoreButton } from "../ShowMoreButton";
import { useSearch } from "../use-search";
import { mergedThreads } from "./threads";

type Thread = { readonly meta: ThreadMeta; readonly title: string };

/**
 * Each run of the derivation builds new objects, so they are compared by what they hold: `meta` by
 * identity, the title by its text. The order counts too, so a thread that moves up is a change.
 */
const areSameThreads = (a: readonly Thread[], b: readonly Thread[]) =>
  a.length === b.length &&
  a.every(({ meta, title }, index) => meta === b[index]?.meta && title === b[index]?.title);

/** The threads of a chat. */
export function ThreadsTab({ chatId, timelineId }: InfoTabProps) {
  const translate = useTranslate();
  const { windows, files } = ulmera().stores;
  const list = useRow(threadListStore, timelineId);
  const { query, field } = useSearch();
  const threads = useDerived(
    () => {
      const window = windows.get(timelineId);
      return mergedThreads(list?.metas ?? [], window).map((meta) => {
        // The window's copy of the root comes first, and the one that came with the list serves
        // when the window doesn't hold it.
        const root =
          (window && loadedMessage(window, meta.rootMsgId)) ?? list?.roots.get(`${meta.rootMsgId}`);
        // An empty preview falls back as a missing root does, hence `||` and not `??`.
        const title = root && lastMessagePreview(root, { files });
        return { meta, title: title || translate("ulmera.right.info.threadFallback") };
      });
    },
    [list, windows, timelineId, files, translate],
    areSameThreads,
  );
  // The root's id serves twice: it names the thread to open, and the message to jump to under the
  // timeline's id.
  const open = (rootMsgId: bigint) => {
    openThreadPanel(chatId, rootMsgId);
    requestJump(rootMsgId, timelineId);
  };
  // Spinner and empty state depend on the threads before the search, so a query without a match
  // shows neither. The button for more depends on the cursor alone and stays during a search, as
  // titles not yet loaded can't be found.
  return (
    <div className="px-4">
      <SectionSearch {...field} placeholder={translate("ulmera.right.info.searchIn.threads")} />
      <div className="mt-1">
        {threads
          .filter(({ title }) => holdsSought(title, query))
          .map(({ meta, title }) => (
            <PanelRowButton
              key={String(meta.rootMsgId)}
              icon={MessageSquareText}
              title={title}
              sub={joined(
                translate("ulmera.right.info.threadReplies", { count: meta.replyCount }),
                formatShortDateTime(meta.lastReplyAtMs),
              )}
              onClick={() => open(meta.rootMsgId)}
            />
          ))}
      </div>
      {threads.length === 0 &&
        (list?.loading ? (
          <Spinner className="mx-auto my-8 size-6 text-muted-foreground" />
        ) : (
          <EmptyState
            icon={<MessageSquareText />}
            title={translate("ulmera.right.info.empty.threads")}
          />
        ))}
      {list?.cursor && (
        <ShowMoreButton loading={list.loading} onClick={() => loadMoreThreads(timelineId)} />
      )}
    </div>
  );
}
