import { toast } from "sonner";
import { type TextValues, translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { pageLog } from "@/telemetry/page-log";

let describe = (_error: unknown): string => translate("ulmera.errors.unknown");

/** Gives `toastError` the client's text for each error. Called once at start. */
export function describeErrorsWith(errorText: (error: unknown) => string): void {
  describe = errorText;
}

/** Reports an action of the user that failed: a log line and a toast that says why. */
export function toastError(key: TextKey, error: unknown, values?: TextValues): void {
  pageLog("web", "warn", `[error] ${key}`, { err: String(error) });
  toast.error(translate(key, values), { description: describe(error) });
}
