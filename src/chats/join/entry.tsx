/*
 * Exports the join screen as a lazy part, imported on demand.
 */
import { lazyPart } from "@/shell/lazy-part";

export const JoinByLinkScreen = lazyPart(
  async () => (await import("./JoinByLinkScreen")).JoinByLinkScreen,
);
