/*
 * Runs one join at a time for a card and acts on its outcome: "joined" opens the chat and
 * "requested" only calls onDone. After other outcomes the card stays as it was, ready for another
 * press.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { useRef, useState } from "react";
import { uuidToString } from "@/schema/ids";
import { joinChat } from "@/shell/links/join-chat";
import { openChatOrPeek } from "@/shell/links/open-link";

/** Getting into a chat, and showing it afterwards. `onDone`: nothing is left to be chosen. */
export function useJoining(
  chat: Chat,
  secret: string | undefined,
  onDone: (() => void) | undefined,
) {
  const [isBusy, setBusy] = useState(false);
  const isRunning = useRef(false);
  const open = () => {
    const chatId = uuidToString(chat.id);
    if (chatId !== null) openChatOrPeek(chatId, chat);
    onDone?.();
  };
  const join = async (message?: string) => {
    // A ref changes at once, while isBusy changes only with the next render: two quick presses
    // would both get past a check of the state.
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    const outcome = await joinChat(chat, { secret, message });
    isRunning.current = false;
    setBusy(false);
    if (outcome === "joined") open();
    else if (outcome === "requested") onDone?.();
  };
  return { isBusy, join, open };
}
