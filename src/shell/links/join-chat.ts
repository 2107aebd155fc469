import { type Chat, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { isAlreadyParticipantError, joinErrorKey } from "./join-errors";

/** "requested": somebody of the chat has to agree. */
export type JoinOutcome = "joined" | "requested" | "failed";

type Way = {
  /** Of the invitation link that led here; it lets in whom the chat itself would not. */
  secret?: string;
  /** For whoever decides about a request. */
  message?: string;
};

async function enter(chat: Chat, chatId: string, { secret, message }: Way): Promise<JoinOutcome> {
  const { chats, invites } = ulmera();
  if (secret) {
    // biome-ignore lint/correctness/useHookAtTopLevel: a method of the service, not of React
    const answer = await invites.useChatLink(secret);
    return answer.chatId === null ? "requested" : "joined";
  }
  if (chat.joinPolicy === JoinPolicy.REQUEST) {
    await invites.requestJoin(chatId, message?.trim() || undefined);
    return "requested";
  }
  await chats.join(chatId);
  return "joined";
}

/** Gets the user into a chat, or asks for it; says what came of it unless the user is in. */
export async function joinChat(chat: Chat, way: Way = {}): Promise<JoinOutcome> {
  const chatId = uuidToString(chat.id);
  if (chatId === null) return "failed";
  try {
    const outcome = await enter(chat, chatId, way);
    if (outcome === "requested") toast.success(translate("ulmera.left.joinLink.requestSent"));
    return outcome;
  } catch (error) {
    if (isAlreadyParticipantError(error)) return "joined";
    pageLog("web", "error", "[join] failed", { err: String(error) });
    toast.error(translate(joinErrorKey(error)));
    return "failed";
  }
}
