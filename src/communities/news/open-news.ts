import { ulmeraOrNull } from "@/client/current-client";
import { keepTrying } from "@/client/keep-trying";
import type { ClientWork } from "@/client/tasks/client-work";
import { ValueStore } from "@/lib/store/value-store";

/** The post in the dialog. */
export const openNewsPostId = new ValueStore<string | null>(null);
export const newsFeedOpen = new ValueStore(false);

export const openNewsPost = (postId: string): void => openNewsPostId.set(postId);
export const closeNewsPost = (): void => openNewsPostId.set(null);
export const openNewsFeed = (): void => newsFeedOpen.set(true);
export const closeNewsFeed = (): void => newsFeedOpen.set(false);

/** What can't be marked now keeps its mark. */
export const markAllNewsRead = (): void =>
  void ulmeraOrNull()
    ?.news.markAllRead()
    .catch(() => {});

/** Loads each post that somebody opens, if need be, and marks it as read. */
export const readOpenedNews: ClientWork = ({ news, stores }) => {
  const read = async (postId: string) => {
    const isShown = () => openNewsPostId.get() === postId;
    const load = async () => {
      if (!stores.news.has(postId)) await news.get(postId);
    };
    // A link may be older than the post; after a reload the connection may be younger.
    const isThere = await keepTrying(load, isShown);
    if (!isShown()) return;
    if (isThere && stores.news.has(postId)) await news.open(postId).catch(() => {});
    else closeNewsPost();
  };
  return openNewsPostId.subscribe((postId) => {
    if (postId !== null) void read(postId);
  });
};
