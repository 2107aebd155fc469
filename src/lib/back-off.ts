/** The wait before the next try: doubles with every earlier failure, up to a limit. */
export function doublingDelay(failures: number, firstMs: number, mostMs: number): number {
  return Math.min(mostMs, firstMs * 2 ** failures);
}

/** A random part of a wait, so that clients that failed together don't come back together. */
export function spreadDelay(
  delayMs: number,
  least: number,
  most: number,
  random: () => number = Math.random,
): number {
  return delayMs * (least + random() * (most - least));
}
