/*
 * Turns whatever was thrown into one translated sentence for the user. The cause first becomes an
 * UlmeraError, then the checks run from the most telling to the vaguest: a missing scope, a time
 * to wait, a named permission, the text for scope and kind, the scope's `other`, and at last
 * "unknown". The first that applies decides, so their order is part of the result.
 */
import { translate } from "@/i18n/i18n";
import type { KeyTail } from "@/i18n/keys";
import { shortDurationText } from "@/text/durations";
import { StatusCode } from "@/wire/status-error";
import { type ErrorScope, UlmeraError } from "@/wire/ulmera-error";
import { PERMISSION_FLAGS } from "../permission-flags";
import { type ErrorKind, floodWaitSeconds } from "./domain-details";

type ErrorText = KeyTail<"ulmera.errors.">;
/**
 * A kind may lack a text of its own, but `other` is required, so a listed scope has an answer for
 * any kind.
 */
type ScopeTexts<Scope extends ErrorScope> = {
  [Kind in ErrorKind<Scope>]?: ErrorText;
} & { other: ErrorText };

/** By scope and kind. What is named in neither is unknown. */
const texts: { [Scope in ErrorScope]?: ScopeTexts<Scope> } = {
  rateLimit: { other: "tooOften" },
  notFound: { other: "notFound" },
  validation: { other: "validation" },
  auth: { other: "auth" },
  chat: {
    permissionDenied: "permissionDenied",
    banned: "banned",
    notParticipant: "notParticipant",
    alreadyParticipant: "alreadyParticipant",
    topicClosed: "topicClosed",
    ownerImmutable: "ownerImmutable",
    other: "chatKind",
  },
  timeline: {
    notAuthor: "notAuthor",
    messageDeleted: "messageGone",
    messageNotFound: "messageGone",
    forwardsProtected: "forwardsProtected",
    notForwardable: "notForwardable",
    contentForbidden: "contentForbidden",
    other: "unknown",
  },
  invite: {
    expired: "inviteExpired",
    exhausted: "inviteExhausted",
    joinPolicyRestricted: "joinRestricted",
    other: "inviteInvalid",
  },
  user: { blocked: "blocked", other: "privacy" },
  media: { other: "upload" },
  call: { other: "call" },
};

/** Why an action failed, in a sentence for the user. */
export function errorToastText(cause: unknown): string {
  const error = UlmeraError.from(cause);
  if (error.scope === null) {
    return translate(isLineLost(error) ? "ulmera.errors.network" : "ulmera.errors.unknown");
  }
  // `||` drops a rate limit's 0, which then reads `tooOften`; `??` keeps a flood wait's 0, which
  // is told as 0 seconds.
  const seconds = floodWaitSeconds(error) ?? (error.retryAfterSeconds || null);
  if (seconds !== null && seconds >= 60) {
    return translate("ulmera.errors.longWait", { time: shortDurationText(seconds) });
  }
  if (seconds !== null) return translate("ulmera.errors.floodWait", { count: seconds });
  const permission = missingPermission(error);
  if (permission) return translate("ulmera.errors.permissionDeniedNamed", { permission });
  // Widened to plain strings because the kind is only known at run time; a missing one looks up
  // "", finds nothing and ends at `other`.
  const ofScope: Record<string, ErrorText> | undefined = texts[error.scope];
  return translate(`ulmera.errors.${ofScope?.[error.kind ?? ""] ?? ofScope?.other ?? "unknown"}`);
}

/**
 * Asked only for errors without a scope. A browser that says it is offline outweighs the code.
 */
const isLineLost = ({ code }: UlmeraError): boolean =>
  code === StatusCode.DeadlineExceeded ||
  code === StatusCode.Unavailable ||
  globalThis.navigator?.onLine === false;

/** The right that the user would need, in their language. */
function missingPermission({ domain }: UlmeraError): string | null {
  const detail = domain?.detail;
  if (detail?.case !== "chat" || detail.value.kind.case !== "permissionDenied") return null;
  // A permission that the table doesn't know gives null, and the caller falls back to the general
  // `permissionDenied` text.
  const flag = PERMISSION_FLAGS[detail.value.kind.value.required];
  return flag ? translate(`ulmera.settings.peer.roles.perm.${flag}`) : null;
}
