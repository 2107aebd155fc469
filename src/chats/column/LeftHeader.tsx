/*
 * Draws the top of the left column: a home or back button, the search field, and the app's name as
 * a heading. The field sets the navigation state to "search" when it gets the focus, and the
 * header and the list below redraw from that state. Leaving the field, Tab and Escape can each end
 * the search, under different conditions. While a forum is open the field is gone, and in the
 * "left" folder layout a button takes its place.
 */
import { ArrowLeft, Search } from "lucide-react";
import { AnimatePresence } from "motion/react";
import { type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { folderUiPrefs } from "@/derived/chats/folder-prefs";
import { useUnreadNotificationCount } from "@/derived/notifications/unread-count";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useValue } from "@/lib/store/hooks";
import {
  closeSearch,
  navigationState,
  setLeftContent,
  setSearchQuery,
  showChatList,
} from "@/shell/navigation/navigation-state";
import { openHub } from "@/shell/navigation/select-chat";
import { searchPanelSlot } from "@/shell/slots/chat-list";
import { BrandMark } from "@/ui/BrandMark";
import { CountBadge } from "@/ui/controls/Badge";
import { IconButton } from "@/ui/controls/IconButton";
import { SearchInput } from "@/ui/controls/SearchInput";
import { useEscape } from "@/ui/history/escape";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { Passing } from "@/ui/Passing";
import { leftView } from "./left-state";
import { escapeSearch, holdSearchField, leaveSearchField, openSearch } from "./search-field";

/** Home, and the search. */
export function LeftHeader() {
  const t = useTranslate();
  const { isSearching, openForumId } = useValue(leftView);
  const { layout } = useValue(folderUiPrefs);
  // Without a filled search panel there is neither field nor button, and the app's name becomes
  // visible instead of being kept for screen readers.
  const canSearch = useValue(searchPanelSlot.filling) !== null;
  const isMinimized = openForumId !== null;
  return (
    <header className="flex h-16 shrink-0 items-center gap-2 px-3 [--on:hsl(var(--background))]">
      {isSearching ? (
        <IconButton
          icon={<ArrowLeft />}
          title={t("ulmera.common.actions.back")}
          onClick={closeSearch}
          className="size-11.5"
        />
      ) : (
        <HomeButton />
      )}
      <AnimatePresence initial={false}>
        {!isMinimized && canSearch && (
          // It is there until the topics of the forum cover it.
          <Passing key="search" from={{ opacity: 0 }} ms={150} className="min-w-0 flex-1">
            <SearchField />
          </Passing>
        )}
      </AnimatePresence>
      <h1
        className={isMinimized || canSearch ? "sr-only" : "truncate font-bold font-title text-lg"}
      >
        {t("common.appName")}
      </h1>
      {isMinimized && canSearch && layout === "left" && (
        <IconButton
          icon={<Search />}
          title={t("ulmera.left.sidebar.searchPlaceholder")}
          onClick={() => {
            // The forum is left first, because the search field isn't rendered while one is open.
            showChatList();
            openSearch();
          }}
        />
      )}
    </header>
  );
}

function HomeButton() {
  const t = useTranslate();
  const { isHubOpen } = useValue(leftView);
  // Read on each render, but the badge is left out while the hub is open.
  const unread = useUnreadNotificationCount();
  return (
    <IconButton
      icon={<BrandMark isLandmark className="size-8.5!" />}
      title={t("ulmera.left.sidebar.homeTitle")}
      active={isHubOpen}
      onClick={openHub}
      className="size-11.5"
      badge={!isHubOpen && <CountBadge count={unread} isRinged />}
    />
  );
}

function SearchField() {
  const t = useTranslate();
  const query = useDerived(() => navigationState.get().searchQuery, []);
  const isOfChat = useDerived(() => navigationState.get().searchScopeChatId !== null, []);
  const hasChat = useDerived(() => navigationState.get().selectedChatId !== null, []);
  // In a compact window a selected chat lies over the column, so Escape must not reach the search
  // hidden beneath it.
  const isCovered = useWindowSizeClass() === "compact" && hasChat;
  const { isSearching } = useValue(leftView);
  // Decides under which name Escape is registered: "field" while the user is in the input,
  // "search" when the focus is elsewhere, such as in the results.
  const [hasFocus, setHasFocus] = useState(false);
  // It ends what the user is busy with, not the chat beside it.
  useEscape(hasFocus ? "field" : "search", isSearching && !isCovered, escapeSearch);
  // A search with no words and no chat to search in has nothing to lose, so moving on may close
  // it. With "ann" typed, or with a scope chat set, it stays open.
  const isIdle = isSearching && query === "" && !isOfChat;
  const isTabbing = useRef(false);
  /** The list is there again before the focus moves on into it; from here, or Safari begins anew. */
  const goOn = ({ key }: KeyboardEvent) => {
    if (key !== "Tab" || !isIdle) return;
    // The flag is up just for the synchronous render below, so that the effect which follows
    // isSearching skips leaveSearchField and the browser's own Tab still starts from this field.
    isTabbing.current = true;
    flushSync(closeSearch);
    isTabbing.current = false;
  };
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    setHasFocus(false);
    const column = currentTarget.closest("section");
    // relatedTarget is null when the focus goes to nothing focusable or leaves the window; the
    // search then stays. It stays too when the focus moves within the column's section, for
    // instance to a result or the back button.
    if (isIdle && relatedTarget && !column?.contains(relatedTarget)) closeSearch();
  };
  // Covers a search that was ended elsewhere, such as by the back button or a key: the field gives
  // up its hold then too.
  useEffect(() => {
    if (!isSearching && !isTabbing.current) leaveSearchField();
  }, [isSearching]);
  return (
    <SearchInput
      ref={holdSearchField}
      value={query}
      placeholder={t("ulmera.left.sidebar.searchPlaceholder")}
      aria-label={t("ulmera.left.sidebar.searchPlaceholder")}
      onFocus={() => {
        setHasFocus(true);
        // Only the plain list gives way to the search; focus arriving in any other state leaves
        // the content as it is.
        if (navigationState.get().content === "chats") setLeftContent("search");
      }}
      onBlur={leave}
      onKeyDown={goOn}
      onChange={({ target }) => setSearchQuery(target.value)}
    />
  );
}
