import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmera, ulmeraOrNull } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import type { JoinLinkTarget } from "@/text/share-links";
import { closeChatPeek, openChatPeek } from "../navigation/peeks";
import { selectChat } from "../navigation/select-chat";
import { uncoverChat } from "../routes/address-dialogs";
import { type OpenOutcome, openUser } from "./open-user";
import { showOwnChat } from "./show-chat";

/** Shows a chat, whether the user belongs to it or only looks at it. */
export function openChatOrPeek(chatId: string, chat: Chat): void {
  if (ulmera().stores.chats.has(chatId)) {
    closeChatPeek();
    showOwnChat(chatId);
  } else {
    openChatPeek(chat);
    selectChat(chatId);
  }
}

/** Looks for who has a handle. Gives what opens the person or chat; null when there is none. */
export async function findByHandle(handle: string): Promise<(() => OpenOutcome) | null> {
  const client = ulmeraOrNull();
  // Nobody has the handle, or the line is gone: the caller says so if the user has to know.
  const answer = await client?.users.resolveHandle(handle).catch(() => null);
  const ownerId = uuidToString(answer?.owner.value?.id);
  if (!answer || ownerId === null || client !== ulmeraOrNull()) return null;
  const { owner, relation } = answer;
  if (owner.case === "user") return () => openUser(ownerId, relation, owner.value);
  if (owner.case !== "chat") return null;
  return () => {
    openChatOrPeek(ownerId, owner.value);
    return "navigated";
  };
}

/** Goes where a link leads. Invitations and calls need a card that the caller shows. */
export async function openParsedLink(target: JoinLinkTarget): Promise<OpenOutcome | "needs-card"> {
  if (target.kind !== "handle") return "needs-card";
  const open = await findByHandle(target.handle);
  if (!open) return "failed";
  uncoverChat();
  return open();
}

const withoutAt = (handle: string) => handle.replace(/^@/, "");

export const navigateToHandle = async (handle: string): Promise<boolean> =>
  (await openParsedLink({ kind: "handle", handle: withoutAt(handle) })) === "navigated";

/** The id of the chat that has the handle; null when a person has it, or nobody. */
export async function resolveHandleChat(handle: string): Promise<string | null> {
  try {
    const { owner } = await ulmera().users.resolveHandle(withoutAt(handle));
    return owner.case === "chat" ? uuidToString(owner.value.id) : null;
  } catch {
    return null;
  }
}
