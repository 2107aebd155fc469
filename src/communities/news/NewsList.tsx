/*
 * Draws the sorted news and the header that goes with them, for the title bar and the feed dialog
 * alike. Opening a post sets the shared store that the post dialog follows, so the list needs no
 * dialog of its own. The header reads the unread count itself and takes nothing from the list.
 */
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { NewsFeedCard, NewsFeedRow, NewsRow } from "./NewsItems";
import { markAllNewsRead, openNewsPost } from "./open-news";
import { useAreNewsKnown, useNewsUnreadCount, useSortedNews } from "./sorted-news";

type ListProps = {
  /**
   * Left out, it lets the whole list through, as a slice without an end runs to the last post.
   */
  limit?: number;
  variant?: "row" | "feed";
  /** Somebody opened a post. */
  onOpen?: () => void;
};

export function NewsList({ limit, variant = "row", onOpen }: ListProps) {
  const translate = useTranslate();
  const posts = useSortedNews().slice(0, limit);
  const areKnown = useAreNewsKnown();
  // Until the news are known, the text for an empty list is there but invisible: it holds its
  // space without claiming that there is none.
  if (posts.length === 0) {
    return (
      <p className={cn("py-6 text-center text-muted-foreground text-sm", !areKnown && "invisible")}>
        {translate("ulmera.app.news.empty")}
      </p>
    );
  }
  return (
    <div className={cn("flex flex-col text-sm", variant === "feed" && "gap-1")}>
      {posts.map((post, index) => {
        const postId = uuidToString(post.id);
        if (postId === null) return null;
        // In the feed, three posts give one card and two feed rows; as rows, all three look alike.
        const Item = variant === "row" ? NewsRow : index === 0 ? NewsFeedCard : NewsFeedRow;
        // The post is opened before the callback runs, which may close the place that the list
        // stands in, as the title bar does.
        const open = () => {
          openNewsPost(postId);
          onOpen?.();
        };
        return <Item key={postId} post={post} onOpen={open} />;
      })}
    </div>
  );
}

type HeaderProps = {
  className?: string;
  /** What stands at its end. */
  children?: ReactNode;
};

export function NewsListHeader({ className, children }: HeaderProps) {
  const translate = useTranslate();
  const unread = useNewsUnreadCount();
  return (
    <div className={cn("flex min-h-9 items-center gap-2", className)}>
      <span className="flex-1 truncate font-bold font-title text-lg tracking-tight">
        {translate("ulmera.app.news.title")}
      </span>
      {unread > 0 && (
        <Button variant="ghost" size="xs" className="text-primary-text" onClick={markAllNewsRead}>
          {translate("ulmera.app.news.markAllRead")}
        </Button>
      )}
      {children}
    </div>
  );
}

/** The news below their button in the title bar. */
export const TitleBarNews = ({ onClose }: { onClose: () => void }) => (
  <div className="px-2 pt-1 pb-2">
    <NewsListHeader className="px-2 [&>span]:text-base" />
    <NewsList onOpen={onClose} />
  </div>
);
