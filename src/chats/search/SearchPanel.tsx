/*
 * Chooses what the search column shows from two values of the navigation state, the query and the
 * chat it is limited to. With a query the results are drawn. Without one, an unlimited search
 * offers the recent chats, and a limited one only the hint to type. The bar that names the chat
 * stands above the scrolling area, so it stays in view.
 */
import { Search, X } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { chatRow } from "@/derived/chats/chat-list";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { closeSearch, navigationState } from "@/shell/navigation/navigation-state";
import { useShownChat } from "@/shell/navigation/peeks";
import { clearRecentChats, recentChatIds } from "@/shell/navigation/recent-chats";
import { chatTitle } from "@/text/chat-names";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { IconButton } from "@/ui/controls/IconButton";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { FoundList } from "./FoundList";
import { SearchLocalChatHit } from "./hit-rows";
import { areSameRows } from "./local-hits";
import { Section } from "./Section";

/** What the search of the left column has found. */
export function SearchPanel() {
  const scopeId = useDerived(() => navigationState.get().searchScopeChatId, []);
  // Trimmed before it is compared and passed on: a query of mere spaces counts as empty and keeps
  // the recent chats, and " anna " searches for "anna".
  const query = useDerived(() => navigationState.get().searchQuery.trim(), []);
  return (
    <>
      {scopeId !== null && <Scope chatId={scopeId} />}
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain px-2 pb-4">
        {query !== "" && <FoundList query={query} isScoped={scopeId !== null} />}
        {query === "" && (scopeId === null ? <RecentChats /> : <TypeMore />)}
      </div>
    </>
  );
}

/** The search is limited to one chat. */
function Scope({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const { stores } = ulmera();
  // The chat may be unknown here. The bar then has no picture and speaks of "this chat" in
  // general, but can still be closed.
  const chat = useShownChat(chatId);
  const title = useDerived(
    () => chat && chatTitle(chat, stores.users, stores.selfId.get()),
    [chat, stores],
  );
  return (
    <div className="mx-2 mb-1 rounded-xl bg-tint-rest pt-2 pr-1 pb-1.5 pl-3">
      <p className="text-muted-foreground text-xs">{translate("ulmera.left.search.scopeLabel")}</p>
      <div className="flex items-center gap-2">
        {chat && <ChatAvatar chat={chat} title={title ?? ""} size="xs" />}
        <span className="min-w-0 flex-1 truncate font-semibold">
          {title ?? translate("ulmera.left.search.thisChat")}
        </span>
        <IconButton
          icon={<X />}
          size="sm"
          title={translate("ulmera.left.search.clearScope")}
          onClick={closeSearch}
        />
      </div>
    </div>
  );
}

function RecentChats() {
  const translate = useTranslate();
  // Recent chats are kept as ids, and an id without a row is skipped: of three ids with one
  // unknown, two rows remain, in the same order. The list is a new array each time, so areSameRows
  // compares it with the last one by its rows.
  const rows = useDerived(
    () => recentChatIds.get().flatMap((id) => chatRow(ulmera(), id).get() ?? []),
    [],
    areSameRows,
  );
  // Tested on the rows and not on the ids, so the heading and its button don't stand above an
  // empty list when none of the ids has a row.
  if (rows.length === 0) return <TypeMore />;
  const clear = (
    <Button variant="link" className="text-xs" onClick={clearRecentChats}>
      {translate("ulmera.left.search.clearRecent")}
    </Button>
  );
  return (
    <>
      <Section title={translate("ulmera.left.search.recent")} action={clear} />
      {rows.map((row) => (
        <SearchLocalChatHit key={row.chatId} row={row} />
      ))}
    </>
  );
}

/**
 * Serves both the limited search without a query and the unlimited one without recent chats.
 */
function TypeMore() {
  const translate = useTranslate();
  return (
    <EmptyState
      icon={<Search />}
      title={translate("ulmera.left.search.typeMore")}
      className="m-auto"
    />
  );
}
