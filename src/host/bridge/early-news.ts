type Values = readonly unknown[];
type Listener = (event: unknown, ...values: unknown[]) => void;

/**
 * Keeps the newest of what comes while nobody listens: the page's code takes longer than its load.
 * Gives the function that tells a new listener of it, and answers how that one ends.
 */
export function keepEarlyNews(listen: (listener: Listener) => unknown, most: number) {
  let missed: Values[] = [];
  const following = new Set<symbol>();
  listen((_event, ...values) => {
    if (following.size === 0) missed = [...missed, values].slice(-most);
  });
  return (tell: (...values: Values) => void): (() => void) => {
    const follower = Symbol();
    following.add(follower);
    const known = missed;
    missed = [];
    for (const values of known) tell(...values);
    return () => void following.delete(follower);
  };
}
