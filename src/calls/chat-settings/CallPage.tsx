import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { CallRoomSettings } from "./CallRoomSettings";

/** What can be set about the call of a chat, also while nobody is in it. */
export function CallPage({ chatId }: { chatId: string }) {
  const callId = uuidToString(useRow(ulmera().stores.chats, chatId)?.callId);
  const mayEdit = useChatPermissions(chatId).can(ChatPermission.MODERATE_CALL);
  return callId && <CallRoomSettings callId={callId} disabled={!mayEdit} />;
}
