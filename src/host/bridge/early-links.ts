type Values = readonly unknown[];
type Listener = (event: unknown, ...values: unknown[]) => void;

/**
 * Keeps the newest link that comes while nobody listens: the page's code takes longer than its load.
 * Gives the function that tells a new listener of it, and answers how that one ends.
 */
export function keepEarlyLinks(listen: (listener: Listener) => unknown) {
  let missed: Values | null = null;
  const following = new Set<symbol>();
  listen((_event, ...values) => {
    if (following.size === 0) missed = values;
  });
  return (tell: (...values: Values) => void): (() => void) => {
    const follower = Symbol();
    following.add(follower);
    const link = missed;
    missed = null;
    if (link) tell(...link);
    return () => void following.delete(follower);
  };
}
