import { useState } from "react";
import { ulmera } from "@/client/current-client";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { uiSounds } from "@/shell/ui-sounds";
import { formattedText } from "@/text/formatted-text";
import {
  botKeyboardFingerprint,
  readHiddenBotKeyboard,
  writeHiddenBotKeyboard,
} from "./hidden-keyboards";

/** The keyboard that a bot offers in a chat. Threads and calls of the chat don't have it. */
export function useBotKeyboard({ chatId, timelineId, threadRootMsgId }: ComposerTarget) {
  const client = ulmera();
  const entry = useRow(client.stores.replyKeyboards, chatId);
  const chat = useRow(client.stores.chats, chatId);
  const [hidden, setHidden] = useState(() => ({ chatId, keyboard: readHiddenBotKeyboard(chatId) }));
  if (hidden.chatId !== chatId) setHidden({ chatId, keyboard: readHiddenBotKeyboard(chatId) });

  const isOwnTimeline = uuidToString(chat?.timelineId) === timelineId && !threadRootMsgId;
  if (!entry || !isOwnTimeline) return null;
  const { botId, keyboard } = entry;
  const fingerprint = botKeyboardFingerprint(botId, keyboard);
  const isHidden = hidden.keyboard === fingerprint;

  const hide = (next: string | null) => {
    writeHiddenBotKeyboard(chatId, next);
    setHidden({ chatId, keyboard: next });
  };
  return {
    rows: keyboard.rows,
    isHidden,
    toggle: () => hide(isHidden ? null : fingerprint),
    /** Says for the user what stands on a button. */
    press: (label: string) => {
      // What becomes of the message shows in its row.
      void client.timeline.send({ target: { timelineId }, text: formattedText(label) });
      uiSounds.messageSent.play();
      if (keyboard.oneTime) hide(fingerprint);
    },
  };
}

export type BotKeyboard = NonNullable<ReturnType<typeof useBotKeyboard>>;
