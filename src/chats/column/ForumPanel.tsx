/*
 * Draws the panel of one forum: a header with a way back, a button that administers the forum, a
 * menu, and the list of topics below. The forum's row comes from the chats store and its id from
 * the parent, so the panel draws nothing while the store has no such row. The visible title
 * follows the navigation state as well, since it may be that of the selected topic.
 */
import { ArrowLeft, EllipsisVertical } from "lucide-react";
import { useRef } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { navigationState, showChatList } from "@/shell/navigation/navigation-state";
import { administerChat } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import { useGoOnHere } from "@/ui/overlays/use-go-on-here";
import { Passing } from "@/ui/Passing";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { ForumTopicList } from "../topics/entry";
import { minimizedListRem } from "./left-state";
import { useForumMenu } from "./use-forum-menu";

/** The open topic of this forum gives the panel its name. */
function useTitle(forumId: string): string {
  const { chats } = ulmera().stores;
  const readTitle = () => {
    const selected = chats.get(navigationState.get().selectedChatId ?? "");
    // A selected chat counts as a topic only if its parent is this forum. With a topic "News" of
    // this forum selected the title is "News"; with a chat from elsewhere, or none, it is the
    // forum's own, and "" if the forum isn't stored either.
    const isOfForum = uuidToString(selected?.parentChatId) === forumId;
    return (isOfForum ? selected : chats.get(forumId))?.title ?? "";
  };
  // forumId is a dependency because readTitle closes over it; without it the title could stay with
  // the forum shown before.
  return useDerived(readTitle, [forumId]);
}

/** The topics of a forum, over the list of chats. */
export function ForumPanel({ forumId }: { forumId: string }) {
  const t = useTranslate();
  const leftRem = useValue(minimizedListRem);
  const title = useTitle(forumId);
  const forum = useRow(ulmera().stores.chats, forumId);
  // Without a handler here the header button is disabled, though it still shows picture and title.
  const administer = useTaken(administerChat);
  const menu = useForumMenu(forumId);
  // One ref for two uses: useGoOnHere works on the element that Passing draws, which tabIndex -1
  // makes focusable from code without a stop for Tab.
  const panel = useRef<HTMLDivElement>(null);
  // All chats below that of the forum stand before it.
  useGoOnHere(panel);
  // This must stay below the hooks, which have to run in the same order on each render, whether
  // the forum is there or not.
  if (!forum) return null;
  return (
    <Passing
      as="section"
      ref={panel}
      tabIndex={-1}
      data-forum-panel
      aria-label={forum.title}
      from={{ transform: "translateX(100%)" }}
      ms={150}
      style={{ left: `${leftRem}rem` }}
      className="@container absolute inset-y-0 right-0 z-(--level-strip) flex flex-col border-border border-l bg-background outline-hidden"
    >
      <header className="flex h-16 shrink-0 items-center pr-2 pl-1">
        <IconButton
          icon={<ArrowLeft />}
          title={t("ulmera.left.sidebar.backToForums")}
          onClick={showChatList}
        />
        <button
          type="button"
          disabled={!administer}
          onClick={() => administer?.({ chatId: forumId })}
          className={cn(
            "flex min-w-0 flex-1 items-center gap-2.5 rounded-lg p-1 text-left enabled:hover:bg-tint-hover",
            focusRing,
          )}
        >
          {/* In the narrowest column its name needs the room; its picture stands beside the panel. */}
          <span className="@max-[12rem]:hidden">
            <ChatAvatar chat={forum} title={forum.title} />
          </span>
          <span className="flex min-w-0 flex-col">
            <span className="truncate font-bold font-title text-[0.9375rem]">{title}</span>
            <span className="truncate text-muted-foreground text-xs">
              {forum.about || t("ulmera.left.createPeer.kinds.forum")}
            </span>
          </span>
        </button>
        <ActionMenu
          mode="dropdown"
          title={forum.title}
          items={menu}
          trigger={
            <IconButton
              icon={<EllipsisVertical />}
              title={t("ulmera.left.forumTopics.menu.actions")}
            />
          }
        />
      </header>
      <ForumTopicList forumId={forumId} />
    </Passing>
  );
}
