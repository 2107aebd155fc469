/*
 * Chooses the translation key that explains a refused message and leaves the translating to the
 * caller. Scope and kind pick the end of the key; a flood wait also gives its seconds as `count`.
 */
import type { TextValues } from "@/i18n/i18n";
import type { KeyTail, TextKey } from "@/i18n/keys";
import type { ErrorScope, UlmeraError } from "@/wire/ulmera-error";
import { type ErrorKind, floodWaitSeconds } from "./domain-details";

type ReasonText = KeyTail<"ulmera.middle.bubble.failedReasons.">;

const reasons: { [Scope in ErrorScope]?: { [Kind in ErrorKind<Scope>]?: ReasonText } } = {
  timeline: {
    floodWait: "floodWait",
    contentForbidden: "contentForbidden",
    messageDeleted: "messageDeleted",
  },
  chat: {
    banned: "banned",
    permissionDenied: "permissionDenied",
    notParticipant: "notParticipant",
    topicClosed: "topicClosed",
  },
};

/** Why a message of the user was refused, as a text to translate; null without an error. */
export function failedReasonOf(
  error: UlmeraError | null | undefined,
): { key: TextKey; values?: TextValues } | null {
  if (!error) return null;
  const key = `ulmera.middle.bubble.failedReasons.${reasonOf(error)}` as const;
  const count = floodWaitSeconds(error);
  // Compared with null, so that a wait of 0 seconds still fills the `count` in its text.
  return count === null ? { key } : { key, values: { count } };
}

function reasonOf({ scope, kind }: UlmeraError): ReasonText {
  // Settled before the table: whatever the kind, a failed validation reads "invalid". Without a
  // scope, or without an entry, it is "generic".
  if (scope === "validation") return "invalid";
  const ofScope: Record<string, ReasonText> | undefined = scope ? reasons[scope] : undefined;
  return ofScope?.[kind ?? ""] ?? "generic";
}
