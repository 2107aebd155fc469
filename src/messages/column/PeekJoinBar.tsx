/*
 * Draws the one full-width button through which the user joins the chat they are peeking at. Its
 * label follows from the chat's join policy and kind, until a request has been sent: then the
 * label says so and the button is disabled. A press awaits `joinChat`, and the peek closes only on
 * the result "joined"; after another result it stays open.
 */
import { type Chat, ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { useHasAskedToJoin } from "@/derived/chats/join-request";
import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { joinChat } from "@/shell/links/join-chat";
import { closeChatPeek } from "@/shell/navigation/peeks";
import { Button } from "@/ui/controls/Button";

/**
 * The policy is asked before the kind, so an invite-only channel reads as invite-only and not as
 * "subscribe".
 */
function labelOf({ joinPolicy, kind }: Chat): TextKey {
  if (joinPolicy === JoinPolicy.INVITE_ONLY) return "ulmera.peerPreview.inviteOnly";
  if (joinPolicy === JoinPolicy.REQUEST) return "ulmera.middle.peek.request";
  return `ulmera.middle.peek.${kind === ChatKind.CHANNEL ? "subscribe" : "join"}`;
}

/** The way into a chat that the user only looks at. */
export function PeekJoinBar({ chat }: { chat: Chat }) {
  const translate = useTranslate();
  const [isBusy, setBusy] = useState(false);
  const hasAsked = useHasAskedToJoin(chat);
  const join = async () => {
    setBusy(true);
    if ((await joinChat(chat)) === "joined") closeChatPeek();
    setBusy(false);
  };
  return (
    <Button
      disabled={hasAsked || chat.joinPolicy === JoinPolicy.INVITE_ONLY}
      loading={isBusy}
      onClick={() => void join()}
      className="h-10 w-full"
    >
      {translate(hasAsked ? "ulmera.left.joinLink.requestSent" : labelOf(chat))}
    </Button>
  );
}
