import { type RefObject, useEffect } from "react";
import { useValue } from "@/lib/store/hooks";
import { foundMessage } from "@/shell/navigation/found-message";
import { navigationState } from "@/shell/navigation/navigation-state";
import { foundSpans } from "@/text/found-words";

const name = "found-words";

/** The words in a message; its sender and its time were not searched. */
function wordsIn(message: Element, query: string): Range[] {
  const ranges: Range[] = [];
  const walker = document.createTreeWalker(message, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node.parentElement?.closest(".message-meta, [data-sender]")) continue;
    for (const [start, end] of foundSpans(node.textContent ?? "", query)) {
      const range = new Range();
      range.setStart(node, start);
      range.setEnd(node, end);
      ranges.push(range);
    }
  }
  return ranges;
}

/** Marks what was searched for in the message that was found, until the search or the list closes. */
export function useFoundWords(container: RefObject<HTMLElement | null>, timelineId: string): void {
  const found = useValue(foundMessage);
  const shown = found?.timelineId === timelineId ? found : null;
  useEffect(() => {
    const list = container.current;
    // Browsers without these marks show the message alone.
    if (!shown || !list || !CSS.highlights) return;
    const mark = () => {
      const message = list.querySelector(`[data-middle-message-id="${shown.msgId}"]`);
      // A thread beside the chat has a list of its own.
      if (message) CSS.highlights.set(name, new Highlight(...wordsIn(message, shown.query)));
    };
    mark();
    // The message may have to be loaded first, and may change.
    const observer = new MutationObserver(mark);
    observer.observe(list, { childList: true, subtree: true, characterData: true });
    // On a phone the search closed before the message opened.
    let wasSearching = false;
    const stop = navigationState.subscribe(({ content }) => {
      if (wasSearching && content !== "search") foundMessage.set(null);
      wasSearching = content === "search";
    });
    return () => {
      observer.disconnect();
      stop();
      CSS.highlights.delete(name);
    };
  }, [container, shown]);
  useEffect(
    () => () => {
      if (foundMessage.get()?.timelineId === timelineId) foundMessage.set(null);
    },
    [timelineId],
  );
}
