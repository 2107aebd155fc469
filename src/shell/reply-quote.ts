import type { ComposerTarget } from "@/derived/messages/composer-target";
import { ValueStore } from "@/lib/store/value-store";

/** The part of a message that its answer quotes, and what it was chosen for: no other answer carries it. */
export type ReplyQuote = Pick<ComposerTarget, "timelineId" | "threadRootMsgId"> & {
  readonly msgId: bigint;
  readonly text: string;
};

export const replyQuoteStore = new ValueStore<ReplyQuote | null>(null);

/** To be called once the reply has begun: it begins without one. */
export const setReplyQuote = (quote: ReplyQuote | null): void => replyQuoteStore.set(quote);

/** The chat or thread begins another answer, maybe to the same message. */
export function dropReplyQuote(place: Pick<ReplyQuote, "timelineId" | "threadRootMsgId">): void {
  const quote = replyQuoteStore.get();
  const isThere =
    quote?.timelineId === place.timelineId && quote.threadRootMsgId === place.threadRootMsgId;
  if (isThere) setReplyQuote(null);
}
