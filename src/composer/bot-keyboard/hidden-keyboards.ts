import type { Message_ReplyKeyboard } from "@proto/ulmera/v1/domain/timeline_pb";
import { deviceTexts } from "@/lib/store/kept-texts";

const storageKey = (chatId: string) => `ulmera:bot-keyboard-hidden:${chatId}`;

/** Says which keyboard it is: one that the bot has changed shows again. */
export const botKeyboardFingerprint = (
  botId: string,
  { oneTime, rows }: Pick<Message_ReplyKeyboard, "oneTime" | "rows">,
): string => JSON.stringify([botId, oneTime, rows.map(({ buttons }) => buttons)]);

/** The keyboard that the user hid in a chat. Without storage every one shows after a reload. */
export const readHiddenBotKeyboard = (chatId: string): string | null =>
  deviceTexts.read(storageKey(chatId));

export const writeHiddenBotKeyboard = (chatId: string, fingerprint: string | null): void =>
  deviceTexts.write(storageKey(chatId), fingerprint);
