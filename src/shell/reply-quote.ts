import type { ComposerTarget } from "@/derived/messages/composer-target";
import { ValueStore } from "@/lib/store/value-store";

/** The part of a message that its answer quotes, and what it was chosen for: no other answer carries it. */
export type ReplyQuote = Pick<ComposerTarget, "timelineId" | "threadRootMsgId"> & {
  readonly msgId: bigint;
  readonly text: string;
};

export const replyQuoteStore = new ValueStore<ReplyQuote | null>(null);

/** To be called before the reply begins. */
export const setReplyQuote = (quote: ReplyQuote | null): void => replyQuoteStore.set(quote);
