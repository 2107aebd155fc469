/*
 * Lays out the left column: header, banners, the list or the search results, the forum panel over
 * them, the footer, and a slot for making new chats. What is shown follows from leftView, and
 * isListKnown decides between the list and its loading rows. A compact window gives the column its
 * full width and no edge to drag; otherwise the stored width applies, and dragging the edge writes
 * it back. The column also attaches the keyboard handling for as long as it is mounted.
 */
import { AnimatePresence, useIsPresent } from "motion/react";
import { useEffect, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { clampLeftWidth, leftColumnWidth, setLeftColumnWidth } from "@/shell/navigation/left-width";
import { hasMainContent, showChatList } from "@/shell/navigation/navigation-state";
import {
  accountDeletionBannerSlot,
  createPeerSlot,
  installAppBannerSlot,
  notificationPermissionBannerSlot,
  searchPanelSlot,
} from "@/shell/slots/chat-list";
import { Slot } from "@/shell/slots/slot";
import { cn } from "@/ui/cn";
import { LoadingRows } from "@/ui/controls/LoadingRows";
import { Spinner } from "@/ui/controls/Spinner";
import { LastLook } from "@/ui/LastLook";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { Passing } from "@/ui/Passing";
import { ResizeEdge } from "@/ui/ResizeEdge";
import { useUntilGone } from "@/ui/use-until-gone";
import { FolderTabs } from "../folders/entry";
import { SidebarFooter } from "../footer/entry";
import { GivingWay } from "../list/entry";
import { ForumPanel } from "./ForumPanel";
import { LeftHeader } from "./LeftHeader";
import { useLeftColumnKeys } from "./left-keys";
import { isListKnown, leftView } from "./left-state";
import { NewChatButton } from "./NewChatButton";

/** The forum whose topics are shown; a forum that the user has left closes by itself. */
function useOpenForum(): string | null {
  const { openForumId } = useValue(leftView);
  const isKnown = useValue(isListKnown);
  const forum = useRow(ulmera().stores.chats, openForumId);
  // A missing row proves nothing until the list is known. With openForumId "f" and the list still
  // loading this is false, and the navigation state keeps "f"; once the list is known and "f"
  // still has no row, it is true.
  const isGone = isKnown && openForumId !== null && !forum;
  // Navigation is shared state, so it is changed after the render and not during it.
  useEffect(() => {
    if (isGone) showChatList();
  }, [isGone]);
  // Null as long as the row is missing, even while openForumId is set, so callers treat the column
  // as having no open forum.
  return forum ? openForumId : null;
}

/** On a phone a chat or the first page lies over the column. */
const useIsCovered = (): boolean => {
  const isCompact = useWindowSizeClass() === "compact";
  return useValue(hasMainContent) && isCompact;
};

/**
 * Stands for "searching" where useUntilGone wants a value or null. It is one object outside the
 * component, so its identity stays the same from render to render.
 */
const search = {};

/** The list of chats and all that stands around it. */
export function LeftColumn() {
  const t = useTranslate();
  const isCompact = useWindowSizeClass() === "compact";
  const width = useValue(leftColumnWidth);
  const { isCreatePeerOpen, isSearching } = useValue(leftView);
  const forumId = useOpenForum();
  // Used for more than the search: it also tells GivingWay whether the banners are out of sight.
  const isCovered = useIsCovered();
  // The chat of a found message slides over the search, which stays as it was until then.
  const isSearchShown = useUntilGone(isSearching ? search : null, isCovered) !== null;
  // ResizeEdge gets this element as its target, so the ref has to sit on the section that carries
  // the width.
  const column = useRef<HTMLElement>(null);
  useLeftColumnKeys();
  return (
    <section
      ref={column}
      aria-label={t("common.appName")}
      style={isCompact ? undefined : { width }}
      className="relative flex min-h-0 w-full flex-col overflow-clip [container-type:size] pt-[calc(var(--titlebar-h)+var(--safe-top))]"
    >
      <div
        inert={isCreatePeerOpen}
        className={cn(
          "flex min-h-0 flex-1 flex-col transition-transform duration-300 ease-slide motion-reduce:transition-none",
          isCreatePeerOpen && "motion-safe:-translate-x-1/4",
        )}
      >
        <div className="relative flex min-h-0 flex-1 flex-col">
          <LastLook of="search" isGone={isSearchShown && !isSearching}>
            <LeftHeader />
            <GivingWay isCovered={isCovered}>{!forumId && !isSearching && <Banners />}</GivingWay>
            {/* A place of its own: what floats over the list lies below the topics that slide over both. */}
            <div className="relative isolate flex min-h-0 flex-1 flex-col">
              <AnimatePresence initial={false}>
                {isSearching && <SearchResults key="search" />}
              </AnimatePresence>
              {!isSearching && <Chats isMinimized={forumId !== null} />}
              {!isSearching && <NewChatButton isCovered={forumId !== null} />}
            </div>
            <AnimatePresence initial={false}>
              {forumId && <ForumPanel key="forum" forumId={forumId} />}
            </AnimatePresence>
          </LastLook>
        </div>
        <SidebarFooter isInitialSyncing={!useValue(isListKnown)} />
      </div>
      <Slot of={createPeerSlot} />
      {!isCompact && (
        <ResizeEdge
          target={column}
          side="right"
          clamp={clampLeftWidth}
          onResized={setLeftColumnWidth}
        />
      )}
    </section>
  );
}

/**
 * The column renders these only with no forum open and no search going on; each slot brings its
 * own content or none.
 */
const Banners = () => (
  <>
    <Slot of={accountDeletionBannerSlot} className="mx-3 mb-2" />
    <Slot of={notificationPermissionBannerSlot} className="mx-3 mb-2" />
    <Slot of={installAppBannerSlot} className="mx-3 mb-2" />
  </>
);

/**
 * Has to be a direct child of AnimatePresence, which keeps it mounted after isSearching turns
 * false until its way out has been played.
 */
function SearchResults() {
  // Turns false as soon as the way out begins, while the component is still drawn; that is the
  // moment LastLook is told the search is gone.
  const isPresent = useIsPresent();
  return (
    <Passing
      from={useIsCovered() ? {} : { opacity: 0, transform: "translateY(16px)" }}
      to={{ opacity: 0, transform: "translateY(-16px)" }}
      ms={250}
      className="absolute inset-0 flex flex-col"
    >
      {/* With the search its words go: on their way out the results would say that there are none. */}
      <LastLook of="search" isGone={!isPresent}>
        <Slot of={searchPanelSlot} />
      </LastLook>
    </Passing>
  );
}

/**
 * Switches from loading rows to folders once isListKnown holds. An open forum doesn't unmount the
 * folders, it only passes isMinimized on, so the list lives on beneath the topics.
 */
function Chats({ isMinimized }: { isMinimized: boolean }) {
  const t = useTranslate();
  if (useValue(isListKnown)) return <FolderTabs isMinimized={isMinimized} />;
  return (
    // The pictures stand where those of the rows will be.
    <div className="pr-5 pl-4.75">
      <p className="flex h-10 items-center justify-center gap-2.5 text-muted-foreground">
        <Spinner className="size-4" />
        {t("ulmera.left.chatList.loading")}
      </p>
      <LoadingRows />
    </div>
  );
}
