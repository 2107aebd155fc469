import { toast } from "sonner";
import { errorToastText } from "@/client/errors/error-texts";
import { type TextValues, translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { pageLog } from "@/telemetry/page-log";

/** Reports an action of the user that failed: a log line and a toast that says why. */
export function toastError(key: TextKey, error: unknown, values?: TextValues): void {
  pageLog("web", "warn", `[error] ${key}`, { err: String(error) });
  const reason = errorToastText(error);
  // That something went wrong is said already.
  const isGeneral = reason === translate("ulmera.errors.unknown");
  toast.error(translate(key, values), { description: isGeneral ? undefined : reason });
}
