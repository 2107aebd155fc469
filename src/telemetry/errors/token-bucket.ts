import { mono } from "./measures";

/** Says yes `burst` times at once, then `perSecond` times a second; always without limits. */
export function tokenBucket(limits?: { burst: number; perSecond: number }): () => boolean {
  if (!limits) return () => true;
  const { burst, perSecond } = limits;
  if (!Number.isSafeInteger(burst) || burst < 1 || !Number.isFinite(perSecond) || perSecond <= 0) {
    throw new TypeError("invalid_rate_limit");
  }
  let tokens = burst;
  let at = mono();
  return () => {
    const now = mono();
    tokens = Math.min(burst, tokens + ((now - at) / 1000) * perSecond);
    at = now;
    if (tokens < 1) return false;
    tokens--;
    return true;
  };
}
