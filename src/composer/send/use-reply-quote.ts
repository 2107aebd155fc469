import { useEffect } from "react";
import { useValue } from "@/lib/store/hooks";
import { replyQuoteStore, setReplyQuote } from "@/shell/reply-quote";
import type { TextPlace } from "./places";

/** What the reply that is being written here quotes. A quote ends with its reply. */
export function useReplyQuote(
  { timelineId, threadRootMsgId }: TextPlace,
  replyToMessageId: bigint | null | undefined,
): string | null {
  const quote = useValue(replyQuoteStore);
  const isOwn = (other: typeof quote) =>
    other?.timelineId === timelineId &&
    other.threadRootMsgId === threadRootMsgId &&
    other.msgId === replyToMessageId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: they say which reply it is
  useEffect(
    () => () => {
      if (isOwn(replyQuoteStore.get())) setReplyQuote(null);
    },
    [timelineId, threadRootMsgId, replyToMessageId],
  );
  return quote && isOwn(quote) ? quote.text : null;
}
