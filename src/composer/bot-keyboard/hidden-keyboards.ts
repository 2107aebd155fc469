import type { Message_ReplyKeyboard } from "@proto/ulmera/v1/domain/timeline_pb";

const storageKey = (chatId: string) => `ulmera:bot-keyboard-hidden:${chatId}`;

/** Says which keyboard it is: one that the bot has changed shows again. */
export const botKeyboardFingerprint = (
  botId: string,
  { oneTime, rows }: Pick<Message_ReplyKeyboard, "oneTime" | "rows">,
): string => JSON.stringify([botId, oneTime, rows.map(({ buttons }) => buttons)]);

/** The keyboard that the user hid in a chat. */
export function readHiddenBotKeyboard(chatId: string): string | null {
  try {
    return localStorage.getItem(storageKey(chatId));
  } catch {
    // Storage is switched off: after a reload every keyboard shows again.
    return null;
  }
}

export function writeHiddenBotKeyboard(chatId: string, fingerprint: string | null): void {
  try {
    if (fingerprint === null) localStorage.removeItem(storageKey(chatId));
    else localStorage.setItem(storageKey(chatId), fingerprint);
  } catch {
    // As above.
  }
}
