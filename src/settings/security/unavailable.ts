import { translate } from "@/i18n/i18n";
import { identityErrorText } from "@/identity/error-text";
import { IamAuthError } from "@/identity/iam-error";

/** Why devices or events can't be listed: the service answers so where it doesn't protect accounts. */
export const whyUnavailable = (subject: "devices" | "incidents", error: unknown): string =>
  error instanceof IamAuthError
    ? translate(`ulmera.settings.security.${subject}.unavailable`)
    : identityErrorText(error);
