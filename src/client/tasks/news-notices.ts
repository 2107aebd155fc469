import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import type { TableStore } from "@/lib/store/table-store";
import type { Unsubscribe } from "@/lib/store/value-store";
import { watchPage } from "../sync/page-liveness";
import type { Notify } from "./notices";

export type NewsNoticeOptions = {
  /** The posts that the user hasn't been told of, by id. In all tabs the same, as `news`. */
  untoldNews: TableStore<true>;
  news: TableStore<NewsPost>;
  /** Asks the master for the word. Only one tab gets it. */
  claim(postId: string): Promise<boolean>;
  notify: Notify;
};

/** Tells the user of new posts once, in the first tab that they look at. */
export function announceNews({ untoldNews, news, claim, notify }: NewsNoticeOptions): Unsubscribe {
  const announce = async (postId: string) => {
    // A post that nobody could claim waits for the next look.
    const isFirst = await claim(postId).catch(() => false);
    const post = news.get(postId);
    if (isFirst && post) notify({ kind: "newsPublished", post });
  };
  const announceAll = () => {
    if (globalThis.document?.hidden) return;
    for (const postId of [...untoldNews.keys()]) void announce(postId);
  };
  const stops = [untoldNews.listen(announceAll), watchPage(announceAll)];
  return () => {
    for (const stop of stops) stop();
  };
}
