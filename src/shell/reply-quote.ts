import { ValueStore } from "@/lib/store/value-store";

/** The part of a message that its answer quotes. It goes with the reply that it belongs to. */
export const replyQuoteStore = new ValueStore<string | null>(null);

/** To be called before the reply begins. */
export const setReplyQuote = (text: string | null): void => replyQuoteStore.set(text);
