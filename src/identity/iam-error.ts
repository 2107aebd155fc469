import { isRecord } from "@/lib/is-record";
import type { ErrorFamily } from "./api-paths";

/** Codes made on this side; those of the service pass through unchanged. */
export type IamAuthErrorCode =
  | "auth_error"
  | "request_failed"
  | "invite_request_failed"
  | "invite_unexpected_response"
  | "flow_request_failed"
  | "invalid_response"
  | "webauthn_unavailable"
  | "webauthn_cancelled"
  | "webauthn_error"
  | "passkey_failed"
  | "redirect_to_required"
  | "no_active_flow"
  | "invalid_flow_action"
  | "network_error"
  | "invalid_token"
  | "storage_error";

/** A failure of the identity service or of a step towards it. */
export class IamAuthError extends Error {
  override readonly name = "IamAuthError";

  constructor(
    message: string,
    readonly code: IamAuthErrorCode | (string & {}) = "auth_error",
    /** The HTTP status, when there was an answer. */
    readonly status?: number,
    readonly details?: Record<string, unknown>,
  ) {
    super(message);
  }
}

/** What operations give: data or an error, never both. */
export type IamResult<Data> = { data: Data; error: null } | { data: null; error: IamAuthError };
export type IamOutcome = { error: IamAuthError | null };

const fallbacks: Record<ErrorFamily, { message: string; code: IamAuthErrorCode }> = {
  account: { message: "request failed", code: "request_failed" },
  invites: { message: "invite request failed", code: "invite_request_failed" },
  factors: { message: "request failed", code: "request_failed" },
  security: { message: "Security request failed", code: "request_failed" },
  flow: { message: "flow request failed", code: "flow_request_failed" },
};
const keepsDetails: ReadonlySet<ErrorFamily> = new Set(["account", "flow"]);

const text = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined);

/** The error that an answer with a failing status stands for. */
export function iamErrorFromResponse(
  family: ErrorFamily,
  status: number,
  body: unknown,
): IamAuthError {
  const error = isRecord(body) && isRecord(body.error) ? body.error : {};
  const [code, message] = [text(error.code), text(error.message)];
  const fallback = fallbacks[family];
  if (!code) {
    const shown = family === "security" ? message : undefined;
    return new IamAuthError(shown ?? fallback.message, fallback.code, status);
  }
  const details = keepsDetails.has(family) && isRecord(error.details) ? error.details : undefined;
  return new IamAuthError(message ?? code, code, status, details);
}

/** The error that a failure of any kind is reported as; an identity error stays itself. */
export function toIamError(
  failure: unknown,
  code: IamAuthErrorCode,
  fallbackMessage: string,
): IamAuthError {
  if (failure instanceof IamAuthError) return failure;
  const message = failure instanceof Error ? failure.message : "";
  return new IamAuthError(message || fallbackMessage, code);
}
