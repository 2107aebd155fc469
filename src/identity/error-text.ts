import { translate } from "@/i18n/i18n";
import { IamAuthError, type IamAuthErrorCode } from "./iam-error";

/** Errors of this side whose messages are for developers. */
const withoutWords: ReadonlySet<string> = new Set<IamAuthErrorCode>([
  "request_failed",
  "flow_request_failed",
  "invalid_response",
  "invalid_flow_action",
  "no_active_flow",
  "storage_error",
  "passkey_failed",
]);

/** What the user reads about a failed request: the service's own sentence where it gives one. */
export function identityErrorText(error: unknown): string {
  if (!(error instanceof IamAuthError) || error.code === "network_error") {
    return translate("ulmera.errors.network");
  }
  return withoutWords.has(error.code) ? translate("ulmera.errors.unknown") : error.message;
}
