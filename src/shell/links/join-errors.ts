import { JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import type { KeyTail, TextKey } from "@/i18n/keys";
import { UlmeraError } from "@/wire/ulmera-error";

type LinkReason = KeyTail<"ulmera.left.joinLink.reasons.">;

/** Why a link is dead for good; null when it may work another time. */
export function permanentLinkErrorKey(cause: unknown): TextKey | null {
  const { scope, kind } = UlmeraError.from(cause);
  if (scope === "invite" && kind === "expired") return "ulmera.left.joinLink.reasons.expired";
  const isUnknown = scope === "notFound" || (scope === "invite" && kind === "invalid");
  return isUnknown ? "ulmera.left.joinLink.reasons.invalid" : null;
}

export function isAlreadyParticipantError(cause: unknown): boolean {
  const { scope, kind } = UlmeraError.from(cause);
  return scope === "chat" && kind === "alreadyParticipant";
}

/** How the chat lets people in, when that is why the user didn't get in. */
export function joinPolicyOfError(cause: unknown): JoinPolicy | null {
  const detail = UlmeraError.from(cause).domain?.detail;
  if (detail?.case !== "invite" || detail.value.kind.case !== "joinPolicyRestricted") return null;
  return detail.value.kind.value.policy;
}

/** By scope and kind. */
const joinReasons: Readonly<Record<string, LinkReason>> = {
  "invite.expired": "expired",
  "invite.exhausted": "exhausted",
  "invite.invalid": "invalid",
  "chat.banned": "banned",
};

/** The title of the toast after joining didn't work. */
export function joinErrorKey(cause: unknown): TextKey {
  const policy = joinPolicyOfError(cause);
  if (policy !== null) {
    const isOnRequest = policy === JoinPolicy.REQUEST;
    return `ulmera.left.joinLink.reasons.${isOnRequest ? "requestOnly" : "inviteOnly"}`;
  }
  const { scope, kind } = UlmeraError.from(cause);
  const reason = scope === "notFound" ? "invalid" : joinReasons[`${scope}.${kind}`];
  return reason ? `ulmera.left.joinLink.reasons.${reason}` : "ulmera.left.joinLink.joinFailed";
}
