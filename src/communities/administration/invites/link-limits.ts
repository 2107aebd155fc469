import { clamp } from "@/lib/clamp";
import { dayMs } from "@/lib/durations";

const mostUses = 2 ** 31 - 1;
const mostDays = 36_500;

/** Whole and above zero, else there is no limit. Part of one counts as one: it isn't "no limit". */
function limitOf(typed: string, most: number): number | undefined {
  const number = Number(typed);
  if (!Number.isFinite(number) || number <= 0) return undefined;
  return clamp(Math.floor(number), 1, most);
}

/** What somebody typed as limits of a new link. */
export function linkLimits(typedUses: string, typedDays: string, nowMs: number) {
  const days = limitOf(typedDays, mostDays);
  return {
    usageLimit: limitOf(typedUses, mostUses),
    expiresAtMs: days && nowMs + days * dayMs,
  };
}

/** How many days a link still works; 0 once it has expired. */
export const daysLeft = (expiresAtMs: number, nowMs: number): number =>
  Math.max(0, Math.ceil((expiresAtMs - nowMs) / dayMs));
