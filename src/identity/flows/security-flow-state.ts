import type { DeletionRecord } from "../api/account-api";
import type { PasskeyOptionsJson } from "../session/passkeys";

export type SecurityFlowAction =
  | "verify_code"
  | "select_factor"
  | "verify_mfa"
  | "verify_recovery_code"
  | "begin_passkey"
  | "finish_passkey"
  | "report_activity"
  | "confirm_activity"
  | "set_password"
  | "set_phone"
  | "verify_phone"
  | "complete_recovery"
  | "cancel_deletion"
  | "request_support"
  | "support_message"
  | "authorize_deletion"
  | "trust_device"
  | "abandon";

export type SecurityFlowOutcome =
  | "deletion_authorized"
  | "activity_confirmed"
  | "support_rejected"
  | "sign_in_approved"
  | "device_trusted";

export type SecurityFlowStep =
  | "verify_contact"
  | "verify_identity"
  | "verify_mfa"
  | "review"
  | "restore_access"
  | "awaiting_support"
  | "support_required";

export type SecurityIncident = {
  reasons: string[];
  events: {
    id: string;
    at: string;
    outcome?: string;
    user_agent?: string | null;
    ip?: string | null;
  }[];
};

/** The service's answer, kept unchanged. */
export type SecurityFlowState = {
  flow_token?: string;
  /** Sent back with every action, so that the service notices one that comes too late. */
  version: number;
  /** "pending" while the flow goes on. */
  status: "pending" | "completed" | "expired" | (string & {});
  step?: SecurityFlowStep;
  next_actions: SecurityFlowAction[];
  outcome?: SecurityFlowOutcome | null;
  /** Why an action was refused; the state is valid all the same. */
  error_code?: string | null;
  /** The same in words for the user. */
  error_message?: string | null;
  revoked_session_ids?: string[];
  /** What the platform needs while a passkey action is pending. */
  challenge?: PasskeyOptionsJson | null;
  incident?: SecurityIncident | null;
  contact_masked?: string | null;
  attempts_left?: number;
  resend_at?: string | null;
  factors?: { id: string; type: string; hint?: string | null }[];
  sessions?: { id: string; name?: string | null }[];
  all_sessions?: boolean;
  deletion?: (DeletionRecord & { request_id?: string }) | null;
  case?: {
    id: string;
    status: string;
    messages: { author: string; message: string; at: string }[];
  } | null;
};
