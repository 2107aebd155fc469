import type { ClientWork } from "@/client/work/client-work";
import { lazyPart } from "@/shell/lazy-part";

const loadColumn = () => import("./ChatColumn");

/** A chat and all that draws messages: too much for the start of the app. */
export const ChatColumn = lazyPart(async () => (await loadColumn()).ChatColumn);
export const PersonPeekView = lazyPart(
  async () => (await import("./PersonPeekView")).PersonPeekView,
);
export const ForumPeekView = lazyPart(async () => (await import("./ForumPeekView")).ForumPeekView);

/** Loads it while the user looks at the list, before they open a chat. */
export const prepareColumn: ClientWork = () => {
  const timer = setTimeout(() => {
    // Whoever opens a chat then hears of a failure.
    loadColumn().catch(() => {});
  }, 1000);
  return () => clearTimeout(timer);
};
