import { useEffect, useRef } from "react";
import { useValue } from "@/lib/store/hooks";
import { replyQuoteStore, setReplyQuote } from "@/shell/reply-quote";

/** The quote of the reply that is being written. It goes with that reply. */
export function useReplyQuote(replyToMessageId: bigint | null | undefined): string | null {
  const quote = useValue(replyQuoteStore);
  /** The quote of the reply before this one, while there is one. */
  const last = useRef<{ quote: string | null } | null>(null);
  useEffect(() => {
    // A reply with a quote of its own has set it by now.
    const isLeft = last.current && replyQuoteStore.get() === last.current.quote;
    if (isLeft || (last.current && !replyToMessageId)) setReplyQuote(null);
    last.current = replyToMessageId ? { quote: replyQuoteStore.get() } : null;
  }, [replyToMessageId]);
  useEffect(() => {
    if (last.current) last.current.quote = quote;
  }, [quote]);
  return replyToMessageId ? quote : null;
}
