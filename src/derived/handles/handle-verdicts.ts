import { HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import type { TextValues } from "@/i18n/i18n";
import type { KeyTail, TextKey } from "@/i18n/keys";
import { formatDateTime } from "@/text/dates";
import { shortDurationText } from "@/text/durations";
import { UlmeraError } from "@/wire/ulmera-error";

/** Why a well-formed handle can't be had. */
export type HandleRefusal = "taken" | "reserved" | "cooldown" | "frozen";

export type HandleCheck = {
  /** "unknown": nobody could say, so the save will show. */
  readonly status: "idle" | "checking" | "available" | HandleRefusal | "unknown";
  /** When a cooldown ends. */
  readonly untilMs: number | null;
};

const statuses: { [Verdict in HandleAvailability]?: HandleCheck["status"] } = {
  [HandleAvailability.AVAILABLE]: "available",
  [HandleAvailability.OCCUPIED]: "taken",
  [HandleAvailability.RESERVED]: "reserved",
  [HandleAvailability.COOLDOWN]: "cooldown",
  [HandleAvailability.FROZEN]: "frozen",
};

export const handleVerdictStatus = (verdict: HandleAvailability): HandleCheck["status"] =>
  statuses[verdict] ?? "unknown";

const textKey = (name: KeyTail<"ulmera.app.onboarding.username.">): TextKey =>
  `ulmera.app.onboarding.username.${name}`;

const refusalKeys: Partial<Record<string, TextKey>> = {
  taken: textKey("taken"),
  reserved: textKey("reserved"),
  cooldown: textKey("cooldown"),
  frozen: textKey("frozen"),
} satisfies Record<HandleRefusal, TextKey>;

/** Why the handle can't be saved; null when it may be tried. */
export const handleStatusKey = (status: HandleCheck["status"]): TextKey | null =>
  refusalKeys[status] ?? null;

export type HandleFormError = {
  /** "root": it concerns the whole form. */
  field: "handle" | "root";
  key: TextKey;
  params?: TextValues;
};

/** What a form says when saving a handle was refused; null when it wasn't the handle's fault. */
export function handleErrorMessage(cause: unknown): HandleFormError | null {
  const error = UlmeraError.from(cause);
  if (error.scope === "rateLimit") {
    const time = shortDurationText(error.retryAfterSeconds ?? 0);
    return { field: "root", key: textKey("rateLimited"), params: { time } };
  }
  if (error.scope !== "handle") return null;
  const key = refusalKeys[error.kind ?? ""] ?? textKey("taken");
  if (error.kind !== "cooldown") return { field: "handle", key };
  const date = formatDateTime(error.handleCooldownUntilMs);
  return { field: "handle", key, params: { date } };
}
