/*
 * Reads the news of the current client for the views: the posts in order, how many are unread, and
 * whether the list has been loaded. Each hook falls back to an empty list, 0 or false while there
 * is no client.
 */
import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import { clientAtom } from "@/client/current-client";
import { isSameList } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { formatListDate } from "@/text/dates";

/**
 * A publishing time of 0 still counts, since ?? falls back on null and undefined alone.
 */
const publishedAt = ({ publishedAtMs, createdAtMs }: NewsPost): number =>
  Number(publishedAtMs ?? createdAtMs);

/**
 * Divides down to seconds: 1,500,000 ms is handed on as 1,500.
 */
export const newsDate = (post: NewsPost): string => formatListDate(publishedAt(post) / 1000);

/** Pinned posts first, then the newest. */
export const sortNews = (posts: Iterable<NewsPost>): NewsPost[] =>
  [...posts]
    .filter(({ id }) => id !== undefined)
    .sort((a, b) => Number(b.pinned) - Number(a.pinned) || publishedAt(b) - publishedAt(a));

/**
 * sortNews builds a new array on each run, so identity can't show whether anything changed;
 * isSameList does the comparing.
 */
export const useSortedNews = (): readonly NewsPost[] =>
  useDerived(() => sortNews(clientAtom.get()?.stores.news.values() ?? []), [], isSameList);

export const useNewsUnreadCount = (): number =>
  useDerived(() => clientAtom.get()?.stores.newsUnread.get() ?? 0, []);

/** Whether there is nothing when none is there: until the service has listed them nobody knows. */
export const useAreNewsKnown = (): boolean =>
  useDerived(() => clientAtom.get()?.stores.loadedLists.get().news ?? false, []);
