import { ulmeraOrNull } from "@/client/current-client";
import { minuteMs } from "@/lib/durations";
import { pageLog } from "@/telemetry/page-log";

const flushAfterMs = 600;
const mostInRequest = 100;
/** Seen again after so long, a post counts again. */
const countsAgainMs = 5 * minuteMs;

/** By timeline: the posts to be reported. */
const waiting = new Map<string, bigint[]>();
/** By timeline and post: when it was last reported. */
const reported = new Map<string, number>();
let isFlushDue = false;

/** Counts the user among those who saw these posts of a channel. */
export function reportPostViews(
  timelineId: string,
  msgIds: readonly bigint[],
  now = Date.now(),
): void {
  for (const msgId of msgIds) {
    const key = `${timelineId}:${msgId}`;
    if (msgId <= 0n || now - (reported.get(key) ?? Number.NEGATIVE_INFINITY) < countsAgainMs) {
      continue;
    }
    reported.set(key, now);
    waiting.set(timelineId, [...(waiting.get(timelineId) ?? []), msgId]);
  }
  flushSoon();
}

function flushSoon(): void {
  if (isFlushDue || waiting.size === 0) return;
  isFlushDue = true;
  setTimeout(flush, flushAfterMs);
}

function flush(): void {
  isFlushDue = false;
  const client = ulmeraOrNull();
  for (const [timelineId, msgIds] of waiting) {
    const rest = msgIds.slice(mostInRequest);
    if (rest.length > 0) waiting.set(timelineId, rest);
    else waiting.delete(timelineId);
    client?.timeline
      .addViews(timelineId, msgIds.slice(0, mostInRequest))
      .catch((error) => pageLog("web", "warn", "[views] add failed", { err: String(error) }));
  }
  flushSoon();
}
