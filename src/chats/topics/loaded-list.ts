/*
 * Wraps ForumTopicList in a lazy part, importing its module on demand.
 */
import { lazyPart } from "@/shell/lazy-part";

export const LoadedTopicList = lazyPart(
  async () => (await import("./ForumTopicList")).ForumTopicList,
);
