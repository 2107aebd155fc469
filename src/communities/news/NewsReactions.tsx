/*
 * Draws a fixed row of emoji buttons below a post, with their counts and the reader's own choice.
 * Both come from the post's record in the news table and no copy is kept here, so a press shows
 * once that record changes.
 */
import { clientAtom, emptyTableAtom, ulmera } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { emojiFont } from "@/ui/emoji/emoji-font";

/** The heart has its variation selector: without it the service counts another emoji. */
export const NEWS_REACTIONS = ["👍", "🔥", "\u2764\uFE0F", "🎉", "🤔"] as const;

/** What readers think of a post: one emoji each. */
export function NewsReactions({ postId }: { postId: string }) {
  // Without a client the empty table stands in, so the hook still runs and simply finds no post.
  const post = useRow(useValue(clientAtom)?.stores.news ?? emptyTableAtom, postId);
  if (!post) return null;
  return (
    <div className="flex flex-wrap gap-1.5">
      {NEWS_REACTIONS.map((emoji) => {
        // An emoji that nobody chose has no entry: it counts as 0 and not pressed, and the number
        // is left out. Entries match by exact text, so a reaction outside the fixed list isn't
        // drawn.
        const { count = 0, mine = false } =
          post.reactions.find((reaction) => reaction.emoji === emoji) ?? {};
        return (
          <button
            key={emoji}
            type="button"
            aria-pressed={mine}
            // One that fails leaves everything as it was.
            onClick={() =>
              void ulmera()
                .news.react(postId, mine ? "" : emoji)
                .catch(() => {})
            }
            className={cn(
              "inline-flex h-8 items-center gap-1.5 rounded-full bg-tint-hover px-2.5 font-semibold text-xs tabular-nums transition-[background-color,scale] duration-150 hover:bg-tint-pressed active:scale-95 in-data-sheet:h-10",
              "aria-pressed:bg-primary aria-pressed:text-primary-foreground",
              focusRing,
            )}
          >
            <span className={cn("text-base leading-none", emojiFont)}>{emoji}</span>
            {count > 0 && count}
          </button>
        );
      })}
    </div>
  );
}
