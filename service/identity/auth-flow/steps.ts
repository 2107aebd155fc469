import type { Registration } from "../../options";
import { consentDocuments } from "../documents";
import type { ErrorCode, Language } from "../errors";
import type { Challenge } from "./challenge";

export type Step =
  | "collect_credentials"
  | "request_access"
  | "awaiting_approval"
  | "blocked"
  | "verify_email"
  | "verify_phone"
  | "mfa_required"
  | "accept_consents"
  | "set_password";

/** What a person may do at each step. */
export const actionsOf: Record<Step, readonly string[]> = {
  collect_credentials: ["submit"],
  request_access: ["request_access"],
  awaiting_approval: [],
  blocked: [],
  verify_email: ["verify_email"],
  verify_phone: ["verify_phone"],
  mfa_required: ["mfa"],
  accept_consents: ["accept_consents"],
  set_password: ["set_password"],
};

/** A sign-in, sign-up or recovery, and what the person has shown or given so far. */
export type Flow = {
  kind: "signin" | "signup" | "recovery";
  method: "password" | "magic_link" | "phone_otp";
  status: "pending" | "completed" | "expired" | "aborted";
  /** Where a pending flow stands. */
  step: Step | null;
  language: Language;
  /** The page that links in mails open. */
  page: string;
  email: string;
  phone: string;
  /** Whose account; empty while there is none, and when nobody has the address. */
  accountId: string;
  name: string;
  invite: string;
  hasAskedForAccess: boolean;
  /** The code that was sent to the address or phone came back. */
  hasProvenContact: boolean;
  hasPassedFactor: boolean;
  /** Accepted documents, as "key@version". */
  consents: string[];
  /** The chosen password's hash. */
  newPassword: string;
  challenge: Challenge | null;
  /** What the link of a mail answers; null but in the flow that it leads to. */
  mailed: Challenge | null;
  /** Why the last action was refused, or the step is blocked. */
  error: ErrorCode | null;
  sessionId: string;
  /** Of a completed flow: until when it gives its session. */
  expiresAtMs: number;
};

/** What the next step depends on beside the flow itself. */
export type Surroundings = {
  registration: Registration;
  isInviteValid: boolean;
  isAccessApproved: boolean;
  needsFactor: boolean;
};

export const consentKey = ({ key, version }: { key: string; version: string }): string =>
  `${key}@${version}`;

/** Documents that still have to be accepted, each once. */
export function missingConsents(consents: readonly string[]): { key: string; version: string }[] {
  const missing = consentDocuments.filter(
    (document) => document.required && !consents.includes(consentKey(document)),
  );
  const byKey = new Map(missing.map(({ key, version }) => [key, { key, version }]));
  return [...byKey.values()];
}

type Next = { step: Step; error?: ErrorCode };

/** The first step that stands between a flow and its end; null when there is none left. */
export function nextStep(flow: Flow, around: Surroundings): Next | null {
  if (flow.kind === "signup") {
    const gate = registrationGate(flow, around);
    if (gate) return gate;
  }
  if (flow.kind === "signin" && flow.method === "password") {
    if (!flow.accountId) return { step: "collect_credentials" };
  } else if (!flow.hasProvenContact) {
    return { step: flow.method === "phone_otp" ? "verify_phone" : "verify_email" };
  }
  if (around.needsFactor && !flow.hasPassedFactor) return { step: "mfa_required" };
  if (flow.kind === "signin") return null;
  if (flow.kind === "signup" && missingConsents(flow.consents).length > 0) {
    return { step: "accept_consents" };
  }
  return flow.newPassword ? null : { step: "set_password" };
}

function registrationGate(flow: Flow, around: Surroundings): Next | null {
  switch (around.registration) {
    case "open":
      return null;
    case "closed":
      return { step: "blocked", error: "registration_closed" };
    case "invite_only":
      if (around.isInviteValid) return null;
      return { step: "blocked", error: flow.invite ? "invite_invalid" : "invite_required" };
    case "request_access":
      if (around.isAccessApproved) return null;
      return { step: flow.hasAskedForAccess ? "awaiting_approval" : "request_access" };
  }
}
