import { startPart } from "@/shell/lazy-part";

export { openNewsFeed } from "./open-news";
export { useNewsUnreadCount } from "./sorted-news";

/** Stands in a `Suspense`. */
export const NewsList = startPart(async () => (await import("./NewsList")).NewsList);
