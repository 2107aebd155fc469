/*
 * Connects the search to the shell: it starts the engine, loads the panel ahead, fills the panel's
 * slot and answers requests to search within one chat.
 */
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { startScopedSearch } from "@/shell/navigation/navigation-state";
import { searchChat } from "@/shell/requests/chats";
import { searchPanelSlot } from "@/shell/slots/chat-list";
import { openSearch } from "../column/entry";
import { startSearchEngine, watchFoundPeople } from "./search-engine";

const SearchPanel = lazyPart(async () => (await import("./SearchPanel")).SearchPanel);

export const brings: Brings = {
  work: [startSearchEngine, watchFoundPeople, loadAhead(SearchPanel)],
  offers: [
    () => searchPanelSlot.fill(SearchPanel),
    () =>
      searchChat.take(({ chatId }) => {
        // The scope is set before the search opens, so that it opens already limited to this chat.
        startScopedSearch(chatId);
        openSearch();
      }),
  ],
};
