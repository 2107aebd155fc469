import { StatusCode } from "@/wire/status-error";
import type { UlmeraError } from "@/wire/ulmera-error";

/** An upload that was ended on this side. */
const ABORTED = -1;

const passingCodes: readonly number[] = [
  ABORTED,
  StatusCode.Unavailable,
  StatusCode.DeadlineExceeded,
];

/** The uploader knows no status codes: its failures tell the reason in their text. */
const NO_LINE = "part upload failed: network";
const fileStoreTrouble = /^part upload failed: (network|5\d\d)$/;

/**
 * What a failed try says about the thing that was to be delivered:
 * - passing: nothing, the way there was blocked; it waits as long as it takes
 * - unclear: perhaps nothing, perhaps that it can never be delivered
 * - refused: the service doesn't want it
 */
export type FailureMeaning = "passing" | "unclear" | "refused";

export function meaningOf({ code, scope, message }: UlmeraError): FailureMeaning {
  // After a sleep the token is old, and a new one may take a moment.
  if (code === StatusCode.Unauthenticated) return "passing";
  if (scope === "rateLimit") return "passing";
  if (scope !== null) return "refused";
  if (passingCodes.includes(code) || fileStoreTrouble.test(message)) return "passing";
  return code === StatusCode.Unknown ? "unclear" : "refused";
}

/** A part of a file didn't leave this device: no line, or no file any more. */
export const isPartUnsent = ({ message }: UlmeraError): boolean => message === NO_LINE;

/** The user is no longer in the chat that something was meant for, or it is gone. */
export const isChatGone = ({ scope, kind }: UlmeraError): boolean =>
  scope === "notFound" || (scope === "chat" && (kind === "notParticipant" || kind === "banned"));
