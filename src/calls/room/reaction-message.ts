import { isRecord } from "@/lib/is-record";

/** What a page sends to all others when somebody reacts. */
export const reactionMessage = (emoji: string): Uint8Array =>
  new TextEncoder().encode(JSON.stringify({ t: "reaction", emoji }));

/** The emoji; null when the message is another one. */
export function readReaction(bytes: Uint8Array): string | null {
  try {
    const message: unknown = JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
    const isReaction = isRecord(message) && message.t === "reaction";
    return isReaction && typeof message.emoji === "string" ? message.emoji : null;
  } catch {
    return null;
  }
}
