/*
 * Turns a stored flow into the answer that clients get. Email and phone leave only in masked form,
 * and token and session come from the caller, since the flow itself holds a session id but no
 * tokens.
 */
import { errorText } from "../errors";
import { maskEmail, maskPhone } from "../masks";
import type { TokenSet } from "../sessions";
import { actionsOf, type Flow, missingConsents } from "./steps";

const isoTime = (ms: number) => new Date(ms).toISOString();

/** The whole state of a flow, as every answer gives it. */
export function flowView(flow: Flow, token: string, session?: TokenSet) {
  const { step, challenge, error, email, phone, language } = flow;
  // A challenge has no end of its own, so it shows the flow's expiry; its hashes stay out of the
  // answer.
  return {
    flow_token: token,
    kind: flow.kind,
    status: flow.status,
    step,
    next_actions: step ? actionsOf[step] : [],
    expires_at: isoTime(flow.expiresAtMs),
    challenge: challenge && {
      channel: challenge.channel,
      attempts_left: challenge.attemptsLeft,
      expires_at: isoTime(flow.expiresAtMs),
      resend_at: isoTime(challenge.resendAtMs),
    },
    contact: {
      email_masked: email ? maskEmail(email) : null,
      phone_masked: phone ? maskPhone(phone) : null,
    },
    consents_required: step === "accept_consents" ? missingConsents(flow.consents) : [],
    error: error && { code: error, message: errorText(error, language) },
    session: session ?? null,
  };
}
