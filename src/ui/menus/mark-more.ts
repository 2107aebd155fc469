/** Less than this is no row. */
const leastRest = 8;

/** A ref: marks an element that scrolls with `data-more` while something follows below. */
export function markMore(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return;
  const look = () => {
    const rest = list.scrollHeight - list.clientHeight - list.scrollTop;
    list.toggleAttribute("data-more", rest > leastRest);
  };
  const observer = new ResizeObserver(look);
  observer.observe(list);
  for (const row of list.children) observer.observe(row);
  list.addEventListener("scroll", look, { passive: true });
  return () => {
    observer.disconnect();
    list.removeEventListener("scroll", look);
  };
}
