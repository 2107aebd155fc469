// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { replyQuoteStore, setReplyQuote } from "@/shell/reply-quote";
import { useReplyQuote } from "./use-reply-quote";

afterEach(cleanup);

test("a quote stays with the reply that it was chosen for", () => {
  const { result, rerender } = renderHook((replyTo: bigint | null) => useReplyQuote(replyTo), {
    initialProps: null as bigint | null,
  });
  /** Chooses what to answer, and maybe a part of it, in one click. */
  const reply = (to: bigint | null, quote?: string) => {
    act(() => {
      if (quote) setReplyQuote(quote);
      rerender(to);
    });
    return result.current;
  };
  expect(reply(1n, "the rope")).toBe("the rope");
  expect(reply(1n, "the lamps")).toBe("the lamps");
  expect(reply(2n)).toBeNull();
  expect(reply(3n, "at six")).toBe("at six");
  expect(reply(null)).toBeNull();
  expect(replyQuoteStore.get()).toBeNull();
});
