import { lazyPart } from "@/shell/lazy-part";

export { openNewsFeed } from "./open-news";
export { useNewsUnreadCount } from "./sorted-news";

export const loadNewsList = () => import("./NewsList");
/** Stands in a `Suspense`. */
export const NewsList = lazyPart(async () => (await loadNewsList()).NewsList);
