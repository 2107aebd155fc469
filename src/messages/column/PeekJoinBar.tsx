import { type Chat, ChatKind, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { uuidToString } from "@/schema/ids";
import { isAlreadyParticipantError, joinErrorKey } from "@/shell/links/join-errors";
import { closeChatPeek } from "@/shell/navigation/peeks";
import { pageLog } from "@/telemetry/page-log";
import { Button } from "@/ui/controls/Button";

function labelOf({ joinPolicy, kind }: Chat): TextKey {
  if (joinPolicy === JoinPolicy.INVITE_ONLY) return "ulmera.peerPreview.inviteOnly";
  if (joinPolicy === JoinPolicy.REQUEST) return "ulmera.middle.peek.request";
  return `ulmera.middle.peek.${kind === ChatKind.CHANNEL ? "subscribe" : "join"}`;
}

/** The way into a chat that the user only looks at. */
export function PeekJoinBar({ chat }: { chat: Chat }) {
  const translate = useTranslate();
  const [isBusy, setBusy] = useState(false);
  const join = async () => {
    const chatId = uuidToString(chat.id);
    if (chatId === null) return;
    const { chats, invites } = ulmera();
    setBusy(true);
    try {
      if (chat.joinPolicy === JoinPolicy.REQUEST) {
        await invites.requestJoin(chatId);
        toast.success(translate("ulmera.left.joinLink.requestSent"));
      } else {
        await chats.join(chatId);
        closeChatPeek();
      }
    } catch (error) {
      if (isAlreadyParticipantError(error)) closeChatPeek();
      else {
        pageLog("web", "error", "[join] failed", { err: String(error) });
        toast.error(translate(joinErrorKey(error)));
      }
    }
    setBusy(false);
  };
  return (
    <Button
      disabled={chat.joinPolicy === JoinPolicy.INVITE_ONLY}
      loading={isBusy}
      onClick={() => void join()}
      className="h-10 w-full"
    >
      {translate(labelOf(chat))}
    </Button>
  );
}
