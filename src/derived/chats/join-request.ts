import { type Chat, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { type ClientStores, ulmera } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";

/** The user has asked to be let into a chat, and nobody has answered yet. */
const hasAsked = ({ invites, selfId }: ClientStores, chatId: string): boolean =>
  [...invites.values()].some(
    ({ kind }) =>
      kind.case === "chatJoinRequest" &&
      uuidToString(kind.value.chatId) === chatId &&
      uuidToString(kind.value.fromUserId) === selfId.get(),
  );

/** Whether only others can help the user into the chat now. */
export function useHasAskedToJoin({ id, joinPolicy }: Chat): boolean {
  const { stores } = ulmera();
  const chatId = uuidToString(id);
  return useDerived(
    () => joinPolicy === JoinPolicy.REQUEST && chatId !== null && hasAsked(stores, chatId),
    [stores, chatId, joinPolicy],
  );
}
