import type { TextKey } from "@/i18n/keys";

/** The name after the at sign in the links of people and chats. */
export const HANDLE_PATTERN = /^[A-Za-z][A-Za-z0-9_]{2,31}$/;

/** What was typed, as the service takes it: people like to write the at sign too. */
export const normalizeHandle = (typed: string): string => typed.trim().replace(/^@/, "");

export type HandleFault = "empty" | "length" | "chars" | "start";

/** The first rule that the typed handle breaks. */
export function validateHandle(typed: string): HandleFault | null {
  const handle = normalizeHandle(typed);
  if (handle === "") return "empty";
  if (handle.length < 3 || handle.length > 32) return "length";
  if (/[^A-Za-z0-9_]/.test(handle)) return "chars";
  return HANDLE_PATTERN.test(handle) ? null : "start";
}

const faultKeys = {
  empty: "ulmera.app.onboarding.validation.usernameEmpty",
  length: "ulmera.app.onboarding.validation.usernameLength",
  chars: "ulmera.app.onboarding.validation.usernameChars",
  start: "ulmera.app.onboarding.validation.usernameStart",
} as const satisfies Record<HandleFault, TextKey>;

export const handleValidationKey = (fault: HandleFault): TextKey => faultKeys[fault];
