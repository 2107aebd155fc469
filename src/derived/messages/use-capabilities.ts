/*
 * Gathers facts about a chat and its timeline from the current client and leaves the verdict to
 * chatCapabilities. Nobody need be signed in: each read of the client then falls back to false or
 * undefined.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ulmeraOrNull } from "@/client/current-client";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { isUuid } from "@/schema/ids";
import type { Maybe } from "@/text/records";
import { chatPermissions } from "../chats/permissions";
import { type CapabilityVariant, type ChatCapabilities, chatCapabilities } from "./capabilities";
import type { ComposerTarget } from "./composer-target";

/** What the user may do in a chat now: the same record until one of the answers changes. */
export function useChatCapabilities(
  { chatId, timelineId }: Pick<ComposerTarget, "chatId" | "timelineId">,
  chat: Maybe<Chat>,
  variant?: CapabilityVariant,
): ChatCapabilities {
  const client = ulmeraOrNull();
  const compute = () => {
    // Being closed or peeked at counts only on the chat's own timeline; on another one both facts
    // are false. A missing client gives undefined, not false, so it isn't a peek either.
    const isOwnTimeline = isUuid(chat?.timelineId, timelineId);
    const facts = {
      chat,
      can: chatPermissions(chatId).get().can,
      isGuest: client?.guestMode ?? false,
      isClosed: isOwnTimeline && chat?.isClosed === true,
      isPeek: isOwnTimeline && client?.stores.chats.has(chatId) === false,
      policy: client?.stores.timelines.get(timelineId),
    };
    return chatCapabilities(facts, variant);
  };
  return useDerived(compute, [client, chatId, timelineId, chat, variant], isSameRecord);
}
