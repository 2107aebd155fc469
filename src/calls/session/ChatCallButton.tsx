/*
 * Shows a phone button for a chat in which the user may begin a call, and nothing otherwise. A
 * press only sends the chat's id through `startCall`; entering the call, and telling of a failure,
 * is up to whoever takes that request.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { Phone } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { canStartCall } from "@/derived/calls/call-rules";
import { useChatCall } from "@/derived/calls/chat-call";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { isUuid, uuidToString } from "@/schema/ids";
import { startCall } from "@/shell/requests/calls";
import { IconButton } from "@/ui/controls/IconButton";

/** Begins a call. One that runs has a strip of its own. */
export function ChatCallButton({ chat }: { chat: Chat }) {
  const translate = useTranslate();
  const isOwner = isUuid(chat.ownerUserId, useValue(ulmera().stores.selfId));
  const isRunning = useChatCall(chat) !== null;
  const chatId = uuidToString(chat.id);
  // This return has to stay below the hooks, which must run in the same order at each render.
  if (!chatId || isRunning || !canStartCall(chat, isOwner)) return null;
  return (
    <IconButton
      icon={<Phone />}
      title={translate("ulmera.middle.header.call")}
      onClick={() => startCall({ chatId })}
    />
  );
}
