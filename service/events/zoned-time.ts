import { dayMs } from "@/lib/durations";

const clocks = new Map<string, Intl.DateTimeFormat>();

function clockOf(zone: string): Intl.DateTimeFormat {
  let clock = clocks.get(zone);
  if (!clock) {
    clock = new Intl.DateTimeFormat("en-US", {
      timeZone: zone,
      hourCycle: "h23",
      year: "numeric",
      month: "numeric",
      day: "numeric",
      hour: "numeric",
      minute: "numeric",
      second: "numeric",
    });
    clocks.set(zone, clock);
  }
  return clock;
}

export function isTimeZone(name: string): boolean {
  try {
    clockOf(name);
    return true;
  } catch {
    return false;
  }
}

/**
 * What the clock on the wall shows at a moment. It is given as the moment at which a clock in UTC shows
 * the same, so that days and hours can be reckoned without any zone.
 */
export function wallTime(ms: number, zone: string): number {
  const parts = clockOf(zone).formatToParts(ms);
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = (
    ["year", "month", "day", "hour", "minute", "second"] as const
  ).map((type) => Number(parts.find((part) => part.type === type)?.value));
  return Date.UTC(year, month - 1, day, hour, minute, second) + (((ms % 1000) + 1000) % 1000);
}

/** Moments of a zone whose distance from UTC is known; a series asks for the same ones at every look. */
const KEPT = 10_000;
const offsets = new Map<string, Map<number, number>>();

/** How far a clock of the zone is ahead of UTC. */
function offsetAt(ms: number, zone: string): number {
  let known = offsets.get(zone);
  if (!known || known.size >= KEPT) {
    known = new Map();
    offsets.set(zone, known);
  }
  let offset = known.get(ms);
  if (offset === undefined) {
    offset = wallTime(ms, zone) - ms;
    known.set(ms, offset);
  }
  return offset;
}

/**
 * The moment at which the clock on the wall shows this. What it shows twice, when clocks are set back,
 * is the first time; what it leaves out, when they are set forward, comes as much later.
 */
export function momentOf(wall: number, zone: string): number {
  const before = wall - offsetAt(wall - dayMs, zone);
  const after = wall - offsetAt(wall + dayMs, zone);
  if (before === after) return before;
  return wallTime(before, zone) !== wall && wallTime(after, zone) === wall ? after : before;
}
