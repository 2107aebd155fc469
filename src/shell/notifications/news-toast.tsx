/*
 * Turns a news post into a toast whose button opens the post's dialog by its id.
 */
import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import { Newspaper } from "lucide-react";
import { toast } from "sonner";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { newsContentFor } from "@/text/news-content";
import { openAddressDialog } from "../routes/address-dialogs";

/** Tells of a new post and opens it. */
export function showNewsToast(post: NewsPost): void {
  const postId = uuidToString(post.id);
  // Without an id the button would have nothing to open, so no toast appears.
  if (postId === null) return;
  const { title, summary } = newsContentFor(post);
  // Title "A" with summary "B" reads "A — B"; an empty summary leaves the title without a dash.
  toast(translate("ulmera.app.news.toast.title"), {
    icon: <Newspaper className="size-4 text-primary-text" />,
    description: summary ? `${title} — ${summary}` : title,
    action: {
      label: translate("ulmera.app.news.open"),
      onClick: () => openAddressDialog("news", postId),
    },
  });
}
