import type { CallRoom } from "@proto/ulmera/v1/domain/call_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { emptyTableAtom, ulmeraOrNull } from "@/client/current-client";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { chatTitle } from "@/text/chat-names";

/** What whoever draws the view may know better than the page's session. */
export type KnownCall = {
  readonly title?: string;
  /** Of the call's own chat. */
  readonly callTimelineId?: string | null;
  /** The chat that the call belongs to. */
  readonly callChat?: Chat;
  readonly callId?: string | null;
};

/** A call that nobody gave a name. */
const namelessTitle = "Group Call";

/** Which call it is, and what its chat is. */
export function useCallFacts(known: KnownCall) {
  const { title, callTimelineId, callChat, callId } = known;
  const session = useValue(activeCallSessionStore);
  const stores = ulmeraOrNull()?.stores;
  const id = callId ?? session?.callId ?? null;
  const chatId = session?.chatId ?? null;
  const call = useRow<CallRoom>(stores?.calls ?? emptyTableAtom, id);
  const ownChat = useRow<Chat>(stores?.chats ?? emptyTableAtom, chatId);
  const chat = callChat ?? ownChat;
  const nameOfChat = useDerived(
    () => (stores && chat ? chatTitle(chat, stores.users, stores.selfId.get()) : undefined),
    [stores, chat],
  );
  const isNameless = title === undefined || title === namelessTitle;
  return {
    callId: id,
    chatId,
    chat,
    timelineId: callTimelineId ?? uuidToString(call?.timelineId),
    title: (isNameless && nameOfChat) || title,
  };
}
