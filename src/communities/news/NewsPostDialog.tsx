/*
 * Shows one post in a dialog: the cover in its original size, summary, Markdown body, and a footer
 * with the reactions and the post's action. Everything is drawn from the value that useStillShown
 * returns and not from the prop, which turns undefined as soon as the post is closed. The action
 * either leads to a path in the app, closing the news on its way, or opens a web address in a new
 * tab.
 */
import { NewsActionKind, type NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import { ArrowRight, ExternalLink } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { runPathLink } from "@/shell/links/run-path-link";
import { newsActionLabel, newsContentFor } from "@/text/news-content";
import { httpUrlOrNull } from "@/text/share-links";
import { Button } from "@/ui/controls/Button";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { useStillShown } from "@/ui/overlays/use-still-shown";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { MarkdownView } from "@/widgets/markdown/MarkdownView";
import { NewsCover } from "./NewsCover";
import { NewsReactions } from "./NewsReactions";
import { closeNewsFeed, closeNewsPost } from "./open-news";
import { newsDate } from "./sorted-news";

type Props = {
  post: NewsPost | undefined;
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

export function NewsPostDialog({ post, ...props }: Props) {
  const translate = useTranslate();
  // In a compact window the body has only the title, and the date is left to the page subtitle; in
  // a wider one a header shows both.
  const isCompact = useWindowSizeClass() === "compact";
  const shown = useStillShown(post);
  // Nothing to show yet. The hooks stand above this return because they must run in the same order
  // on each render.
  if (!shown) return null;
  const { title, summary, bodyMd } = newsContentFor(shown);
  const published = `${translate("ulmera.app.news.published")}: ${newsDate(shown)}`;
  return (
    <ResponsiveDialog hasAddress {...props}>
      <ResponsiveDialogContent
        fullscreen
        shouldFocusContent
        pageTitle={title}
        pageSubtitle={published}
        className="gap-0 p-0 sm:max-w-2xl"
        sheetClassName="gap-0 p-0 pb-0"
      >
        {isCompact ? (
          <DialogTitle>{title}</DialogTitle>
        ) : (
          <header className="flex min-h-16 shrink-0 flex-col justify-center py-3 pr-14 pl-6">
            <DialogTitle>{title}</DialogTitle>
            <p className="text-muted-foreground text-xs">{published}</p>
          </header>
        )}
        <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
          {shown.coverFileId && <NewsCover post={shown} isOriginal className="aspect-2/1 w-full" />}
          <div className="flex flex-col gap-3 px-4 pt-5 pb-6 sm:px-6">
            {summary && (
              <p className="text-pretty text-[1.0625rem] text-muted-foreground leading-6">
                {summary}
              </p>
            )}
            <MarkdownView source={bodyMd} className="text-[0.9375rem] leading-5.75" />
          </div>
        </div>
        <footer className="flex shrink-0 flex-col gap-3 border-border border-t px-4 pt-3 pb-[calc(0.75rem+var(--safe-bottom))] sm:flex-row sm:items-center sm:justify-between sm:px-6">
          <NewsReactions postId={uuidToString(shown.id) ?? ""} />
          <NewsAction post={shown} />
        </footer>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/** The button that a post may have: it leads somewhere in the app or on the web. */
function NewsAction({ post }: { post: NewsPost }) {
  const translate = useTranslate();
  // A post without an action leaves the kind undefined and gets no button, and neither does one
  // with a kind other than the two handled here. A missing target becomes an empty text.
  const { kind, target = "" } = post.action ?? {};
  if (kind !== NewsActionKind.ROUTE && kind !== NewsActionKind.URL) return null;
  const isRoute = kind === NewsActionKind.ROUTE;
  const act = () => {
    // A route stays in this window, so both news dialogs close before it is followed. A web
    // address leaves them open, as it goes to another tab.
    if (isRoute) {
      closeNewsPost();
      // Else it would lie over what the user wants to see.
      closeNewsFeed();
      void runPathLink(target);
      return;
    }
    // When this gives null, the click does nothing. The window features keep the opened page from
    // getting a handle on this one and from being told the referrer.
    const address = httpUrlOrNull(target);
    if (address) window.open(address, "_blank", "noopener,noreferrer");
  };
  return (
    <Button onClick={act}>
      {newsActionLabel(post) || translate("ulmera.app.news.action.open")}
      {isRoute ? <ArrowRight /> : <ExternalLink />}
    </Button>
  );
}
