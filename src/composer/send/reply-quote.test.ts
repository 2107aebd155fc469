// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { setReplyQuote } from "@/shell/reply-quote";
import { useReplyQuote } from "./use-reply-quote";

afterEach(cleanup);

/** A composer, and what its reply quotes. */
function openComposer(timelineId: string, threadRootMsgId?: bigint) {
  const place = { timelineId, threadRootMsgId };
  const { result, rerender, unmount } = renderHook(
    (replyTo: bigint | null) => useReplyQuote(place, replyTo),
    { initialProps: null as bigint | null },
  );
  return {
    quote: () => result.current,
    close: unmount,
    /** Chooses what to answer, and maybe a part of it, in one click. */
    reply(to: bigint | null, quote?: string) {
      act(() => {
        if (to && quote) setReplyQuote({ ...place, msgId: to, text: quote });
        rerender(to);
      });
      return result.current;
    },
  };
}

test("a quote stays with the reply that it was chosen for", () => {
  const { reply } = openComposer("hikes");
  expect(reply(1n, "the rope")).toBe("the rope");
  expect(reply(1n, "the lamps")).toBe("the lamps");
  expect(reply(2n)).toBeNull();
  expect(reply(3n, "at six")).toBe("at six");
  expect(reply(null)).toBeNull();
  expect(reply(3n)).toBeNull();
});

test("a quote never goes out with another chat's or thread's reply", () => {
  const hikes = openComposer("hikes");
  const thread = openComposer("hikes", 7n);
  expect(hikes.reply(7n, "the rope")).toBe("the rope");
  expect(thread.reply(7n)).toBeNull();
  // An answer in the thread leaves the one beside it as it was.
  thread.reply(null);
  expect(hikes.quote()).toBe("the rope");
  hikes.close();
  expect(openComposer("tea").reply(7n)).toBeNull();
  expect(openComposer("hikes").reply(7n)).toBeNull();
});
