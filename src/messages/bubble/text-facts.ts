import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { emojiOnlyCount } from "@/text/emoji-only";
import { findJoinLinkInText, type JoinLinkTarget } from "@/text/share-links";

/** What the words of a message amount to. */
export type TextFacts = {
  readonly hasText: boolean;
  /** The first link to a place in the app. */
  readonly joinLink: JoinLinkTarget | null;
  /** Nothing but one link. */
  readonly isLinkOnly: boolean;
  /** How many emojis stand there and nothing else; 0 otherwise. */
  readonly emojiCount: number;
};

const known = new WeakMap<Message, TextFacts>();

export function textFacts(message: Message): TextFacts {
  const found = known.get(message);
  if (found) return found;
  const text = message.text?.text ?? "";
  const joinLink = text.includes("://") ? findJoinLinkInText(text) : null;
  const facts = {
    hasText: text !== "",
    joinLink,
    isLinkOnly: joinLink !== null && /^https?:\/\/\S+$/i.test(text.trim()),
    // Splitting a text into characters takes long, and few begin like this.
    emojiCount: /^\s*\p{Extended_Pictographic}/u.test(text) ? emojiOnlyCount(message) : 0,
  };
  known.set(message, facts);
  return facts;
}
