/*
 * Draws a post as a button in three shapes: a compact row, a wide card with the cover, and a feed
 * row with a small picture. They share the title with its marks, take their texts from
 * newsContentFor and leave the opening to the callback they are given. The marks follow the post's
 * own fields, so the unread dot goes when a record that has been read comes in as the prop.
 */
import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import { Pin } from "lucide-react";
import { useMediaUrl } from "@/client/files/use-media-url";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { newsContentFor } from "@/text/news-content";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { Avatar } from "@/ui/peer/Avatar";
import { NewsCover, NewsCoverPlaceholder } from "./NewsCover";
import { newsDate } from "./sorted-news";

export type NewsItemProps = { post: NewsPost; onOpen: () => void };

/**
 * Shared by the compact row and the feed row; the card has a layout of its own.
 */
const row = "flex w-full items-center gap-3 rounded-xl p-2 text-left hover:bg-tint-hover";

/**
 * On a cover the pin and the dot take the colour of the text around them instead of the accent
 * colours, and the title is bold whether or not the post has been read.
 */
type TitleProps = { post: NewsPost; isOnCover?: boolean };

/** The title with its marks: pinned, and not read yet. */
function NewsTitle({ post, isOnCover = false }: TitleProps) {
  // Only the text may shrink and be cut off; pin and dot keep their size, so a long title doesn't
  // squeeze them out.
  return (
    <span className="flex min-w-0 items-center gap-1.5">
      {post.pinned && (
        <Pin
          aria-hidden="true"
          className={cn("size-3.5 shrink-0 rotate-40 stroke-2", !isOnCover && "text-accent")}
        />
      )}
      <span className={cn("truncate", (isOnCover || !post.read) && "font-semibold")}>
        {newsContentFor(post).title}
      </span>
      {!post.read && (
        <span
          data-slot="unread-dot"
          className={cn(
            "size-2 shrink-0 rounded-full",
            isOnCover ? "bg-current" : "bg-primary-text",
          )}
        />
      )}
    </span>
  );
}

/** A post on two lines. */
export function NewsRow({ post, onOpen }: NewsItemProps) {
  // The avatar's address comes from a hook called among the props below. It has to run on each
  // render, so no early return may be put before it.
  const { title, summary } = newsContentFor(post);
  return (
    <button type="button" onClick={onOpen} className={cn(row, focusRing)}>
      <Avatar
        url={useMediaUrl(uuidToString(post.coverFileId))}
        title={title}
        shape="rounded"
        className="size-10 rounded-md"
        fallbackClassName="bg-primary-soft text-primary-soft-foreground"
      />
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="flex items-center justify-between gap-3">
          <NewsTitle post={post} />
          <span className="shrink-0 text-muted-foreground text-xs">{newsDate(post)}</span>
        </span>
        <span className="truncate text-muted-foreground text-xs">{summary}</span>
      </span>
    </button>
  );
}

/** The first post of the feed, with its picture over the whole width. */
export function NewsFeedCard({ post, onOpen }: NewsItemProps) {
  const translate = useTranslate();
  // Chooses the layout by whether the post names a cover, not by whether the picture has loaded.
  // With one, white text lies over the picture on a dark gradient; without one, the text follows
  // below the placeholder.
  const hasCover = post.coverFileId !== undefined;
  // Without a summary the dot between it and the date goes too. A long summary is cut off while
  // the date stays whole, and the preserved white space keeps the gaps around the dot.
  const { summary } = newsContentFor(post);
  return (
    <button
      type="button"
      onClick={onOpen}
      className={cn(
        "relative mb-1 block w-full shrink-0 overflow-hidden rounded-xl text-left",
        hasCover ? "text-white" : "bg-tint-rest hover:bg-tint-hover",
        focusRing,
      )}
    >
      {hasCover ? (
        <NewsCover post={post} className="aspect-3/1 w-full" />
      ) : (
        <NewsCoverPlaceholder className="aspect-3/1 w-full" />
      )}
      <span
        className={cn(
          "flex items-end gap-3 p-3",
          // As high as the text, on a cover of any size.
          hasCover &&
            "absolute inset-0 bg-linear-to-t from-[0.5rem] from-black/80 via-[3.25rem] via-black/60 to-[5.5rem] to-transparent",
        )}
      >
        <span className="flex min-w-0 flex-1 flex-col">
          <NewsTitle post={post} isOnCover={hasCover} />
          <span className={cn("flex text-xs", !hasCover && "text-muted-foreground")}>
            <span className="truncate">{summary}</span>
            <span className="shrink-0 whitespace-pre">
              {summary && " · "}
              {newsDate(post)}
            </span>
          </span>
        </span>
        <span
          className={cn(
            "shrink-0 rounded-full px-3 py-1.5 font-semibold text-xs",
            hasCover
              ? "bg-white/20 backdrop-blur-md"
              : "bg-primary-soft text-primary-soft-foreground",
          )}
        >
          {translate("ulmera.app.news.open")}
        </span>
      </span>
    </button>
  );
}

/** One of the posts that follow in the feed. */
export function NewsFeedRow({ post, onOpen }: NewsItemProps) {
  // The negative margin equals the row's padding, so picture and text line up with the card above
  // while the hover background reaches past them.
  return (
    <button type="button" onClick={onOpen} className={cn(row, "-mx-2 w-auto", focusRing)}>
      <NewsCover post={post} className="aspect-video w-28 shrink-0 rounded-md" />
      <span className="flex min-w-0 flex-1 flex-col">
        <NewsTitle post={post} />
        <span className="line-clamp-2 text-[0.8125rem] text-muted-foreground leading-4.5">
          {newsContentFor(post).summary}
        </span>
        <span className="text-muted-foreground text-xs">{newsDate(post)}</span>
      </span>
    </button>
  );
}
