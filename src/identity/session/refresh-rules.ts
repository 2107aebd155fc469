import { doublingDelay, spreadDelay } from "@/lib/back-off";
import { isRecord } from "@/lib/is-record";

/** Tokens that live only seconds must not be refreshed without a pause. */
const shortestPauseMs = 1000;

/**
 * When a session is to be refreshed: a margin before its end, or halfway for tokens that live
 * shorter than two margins. `storedAt` is 0 for a session found at the start, whose age nobody knows.
 */
export function refreshDueAt(expiresAt: number, storedAt: number, marginMs: number): number {
  if (storedAt === 0) return expiresAt - marginMs;
  const margin = Math.min(marginMs, (expiresAt - storedAt) / 2);
  return Math.max(expiresAt - margin, storedAt + shortestPauseMs);
}

const endingCodes: ReadonlySet<unknown> = new Set([
  "invalid_grant",
  "invalid_token",
  "token_revoked",
  "session_expired",
]);

/** Whether a refused refresh means that the session is over. Everything else is tried again. */
export function endsSession(status: number, body: unknown): boolean {
  if (status === 400 || status === 401) return true;
  if (status === 429 || status < 400 || status > 499 || !isRecord(body)) return false;
  return endingCodes.has(isRecord(body.error) ? body.error.code : body.error);
}

function askedWaitMs(retryAfter: string | null): number {
  if (!retryAfter) return 0;
  const seconds = Number(retryAfter);
  const wait = Number.isNaN(seconds) ? Date.parse(retryAfter) - Date.now() : seconds * 1000;
  return Number.isFinite(wait) ? wait : 0;
}

/** The pause before the next try, never shorter than what the service's `Retry-After` asks for. */
export function retryWaitMs(earlierFailures: number, retryAfter: string | null): number {
  const wait = spreadDelay(doublingDelay(earlierFailures, 1000, 30_000), 0.5, 1);
  return Math.max(Math.round(wait), askedWaitMs(retryAfter));
}
