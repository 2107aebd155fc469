import type { ErrorCode, Language } from "../errors";

/** What a flow is for. "support": somebody can't prove who they are, and a person has to help. */
export type Scenario = "device" | "activity" | "deletion" | "sign_in" | "support";

export type Step =
  | "verify_contact"
  | "verify_identity"
  | "verify_mfa"
  | "review"
  | "restore_access"
  | "support_required"
  | "awaiting_support";

export type Outcome =
  | "device_trusted"
  | "activity_confirmed"
  | "deletion_authorized"
  | "sign_in_approved"
  | "support_rejected";

/** A code that was sent and is waited for, kept as a hash. */
export type SentCode = {
  /** Where it went: to the account's address, to its phone, or to a phone that is to be its new one. */
  to: "email" | "phone" | "new_phone";
  hash: string;
  resendAtMs: number;
};

export type SupportCase = {
  id: string;
  status: "open" | "answered" | "approved" | "rejected";
  /** Where support writes to. */
  contact: string;
  messages: { author: "support" | "user"; message: string; at: string }[];
};

/** A check or a review, and what the person has shown and done so far. */
export type SecurityFlow = {
  scenario: Scenario;
  status: "pending" | "completed" | "expired" | "aborted";
  /** Whose account; empty when nobody has what was named to support. */
  accountId: string;
  language: Language;
  /** The page that links in its mails open. */
  page: string;
  /** Rises with every change. An action names the version that it was meant for. */
  version: number;
  deviceId: string;
  incidentId: string;
  /** The session that looks suspicious. */
  sessionId: string;
  /** The session in which the flow was started: ending it from there would be a mistake. */
  ownSessionId: string;
  hasProvenContact: boolean;
  hasPassedFactor: boolean;
  /** Wrong answers that may still be given before only support can help. */
  attemptsLeft: number;
  code: SentCode | null;
  /** What the next passkey has to sign. */
  passkeyChallenge: string;
  /** The person said that it wasn't them, or support let them in. */
  isRestoring: boolean;
  restored: ("password" | "passkey" | "phone")[];
  newPhone: string;
  endedSessions: string[];
  hasCancelledDeletion: boolean;
  case: SupportCase | null;
  outcome: Outcome | null;
  /** Why the last action was refused. */
  error: ErrorCode | null;
  expiresAtMs: number;
};

export const attempts = 5;

export const blankFlow: Omit<SecurityFlow, "scenario" | "accountId" | "language" | "page"> = {
  status: "pending",
  version: 1,
  deviceId: "",
  incidentId: "",
  sessionId: "",
  ownSessionId: "",
  hasProvenContact: false,
  hasPassedFactor: false,
  attemptsLeft: attempts,
  code: null,
  passkeyChallenge: "",
  isRestoring: false,
  restored: [],
  newPhone: "",
  endedSessions: [],
  hasCancelledDeletion: false,
  case: null,
  outcome: null,
  error: null,
  expiresAtMs: 0,
};

/** What the next step depends on beside the flow itself. */
export type Surroundings = {
  /** The account has a second factor of each kind. */
  hasFactor: boolean;
  hasPhoneFactor: boolean;
  hasRecoveryCodes: boolean;
  /** Passkeys belong to a name: a page opened by its number can't make any. */
  canMakePasskeys: boolean;
  canSignInByPhone: boolean;
  isDeletionPending: boolean;
};

/** Where a pending flow stands; it follows from what the flow has gathered. */
export function stepOf(flow: SecurityFlow, { hasFactor }: Surroundings): Step {
  if (flow.isRestoring) return "restore_access";
  if (flow.case) return "awaiting_support";
  if (flow.attemptsLeft === 0) return "support_required";
  if (!flow.hasProvenContact) {
    return flow.scenario === "sign_in" ? "verify_contact" : "verify_identity";
  }
  return hasFactor && !flow.hasPassedFactor ? "verify_mfa" : "review";
}

const reviewActions: Record<Scenario, readonly string[]> = {
  device: ["trust_device"],
  activity: ["report_activity", "confirm_activity"],
  deletion: ["authorize_deletion"],
  sign_in: [],
  support: [],
};

/** What the person may do now. */
export function actionsOf(flow: SecurityFlow, around: Surroundings): string[] {
  const { restored, newPhone, passkeyChallenge, scenario } = flow;
  const only = (condition: unknown, ...actions: string[]) => (condition ? actions : []);
  const cancelDeletion = only(
    around.isDeletionPending && scenario !== "deletion" && scenario !== "device",
    "cancel_deletion",
  );
  switch (stepOf(flow, around)) {
    case "verify_contact":
    case "verify_identity":
      return ["verify_code", "abandon"];
    case "verify_mfa":
      return [
        ...only(around.hasPhoneFactor, "select_factor"),
        "verify_mfa",
        ...only(around.hasRecoveryCodes, "verify_recovery_code"),
        "abandon",
      ];
    case "review":
      return [...reviewActions[scenario], ...cancelDeletion, "abandon"];
    case "restore_access":
      return [
        ...only(!restored.includes("password"), "set_password"),
        ...only(around.canMakePasskeys && !restored.includes("passkey"), "begin_passkey"),
        ...only(passkeyChallenge, "finish_passkey"),
        ...only(around.canSignInByPhone && !restored.includes("phone"), "set_phone"),
        ...only(newPhone, "verify_phone"),
        ...cancelDeletion,
        // Whom support let in has no password that works.
        ...only(scenario !== "support" || restored.includes("password"), "complete_recovery"),
      ];
    case "support_required":
      return ["request_support", "abandon"];
    case "awaiting_support":
      return ["support_message", "abandon"];
  }
}
