import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { type User, UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { firstCharacter } from "./characters";
import { holdsSought } from "./holds-sought";
import type { Maybe, RecordsById } from "./records";

/** What a person is called; `fallback` when there is no person or no name. */
export function displayNameOr(user: Maybe<User>, fallback: string): string {
  if (user?.deleted) {
    const isBot = user.kind === UserKind.BOT;
    return translate(isBot ? "ulmera.common.unknownBot" : "ulmera.common.deletedAccount");
  }
  return user?.displayName || (user?.handle ? `@${user.handle}` : fallback);
}

export function displayName(user: Maybe<User>): string {
  // Only who has no name costs a translation.
  return displayNameOr(user, "") || translate("ulmera.left.helpers.unknown");
}

/** Whether words that somebody types are part of a person's name or handle. */
export function isNamedBy({ displayName: name, handle }: User, words: string): boolean {
  return holdsSought(`${name} @${handle}`, words.trim());
}

/** The name for places too small for "Unknown". */
export function userLabel(user: Maybe<User>): string {
  return displayNameOr(user, "?");
}

/** Empty for no user, so that the place of a name can be left out. */
export function senderDisplayName(user: Maybe<User>): string {
  return user ? displayName(user) : "";
}

/** Empty when the message names no sender; "Unknown" when that user isn't loaded. */
export function senderNameOf(message: Message, users: RecordsById<User>): string {
  const senderId = uuidToString(message.senderUserId);
  return senderId === null ? "" : displayName(users.get(senderId));
}

/** What a person is called in a word. */
export function firstWord(name: string): string {
  const end = name.indexOf(" ");
  return end === -1 ? name : name.slice(0, end);
}

/** Quotation marks, dashes and dots before or between words. An emoji that begins as one stays. */
const signsBefore = /^(?:[\p{P}\p{Sm}](?!\uFE0F))+/u;

/** Up to two letters for an avatar without a picture. */
export function initials(name: string): string {
  const words = name
    .split(/\s+/)
    .map((word) => word.replace(signsBefore, ""))
    .filter((word) => word !== "");
  return words.slice(0, 2).map(firstCharacter).join("").toUpperCase() || "?";
}
