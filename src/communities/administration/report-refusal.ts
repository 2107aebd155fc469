import type { TextKey } from "@/i18n/keys";
import { pageLog } from "@/telemetry/page-log";
import { toastError } from "@/ui/overlays/toast-error";

const texts = {
  action: "ulmera.left.chatMenu.failed",
  change: "ulmera.settings.chat.errors.saveFailed",
} satisfies Record<string, TextKey>;

/** Says that an action of the user, or a change of settings, was refused, and why. */
export function reportRefusal(what: string, error: unknown, kind: keyof typeof texts = "action") {
  pageLog("web", "error", `${what} failed`, { err: String(error) });
  toastError(texts[kind], error);
}
