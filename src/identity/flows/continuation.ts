/** The fragment parameter by which a link from the mailbox opens the security flow. */
const parameter = "iam_security";

const fragmentOf = (url: string) => new URLSearchParams(url.split("#").slice(1).join("#"));

export const continuationFromUrl = (url: string): string | null =>
  fragmentOf(url).get(parameter) || null;

/** Takes the continuation out of the address bar, when it is there, without a step in the history. */
export function hideContinuation(url: string): void {
  if (globalThis.location?.href !== url) return;
  const fragment = fragmentOf(url);
  if (!fragment.has(parameter)) return;
  fragment.delete(parameter);
  const rest = fragment.size > 0 ? `#${fragment}` : "";
  history.replaceState(history.state, "", location.pathname + location.search + rest);
}
