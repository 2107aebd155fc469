import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useEffect, useMemo, useState } from "react";
import { ulmera } from "@/client/current-client";
import { ensureParticipantsLoaded } from "@/derived/chats/participants";
import { chatPermissions, communityIdOf } from "@/derived/chats/permissions";
import { useAllMembers } from "@/derived/chats/use-all-members";
import { useLanguage } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import type { EmojiIndex } from "@/ui/emoji/emoji-index";
import { loadEmojiData } from "@/ui/emoji/load-emoji-data";
import { emojiItems, maxRows, mentionItems, slashItems } from "./picker-items";

/** Nobody else is there to be mentioned. */
const isPersonal = (kind: ChatKind | undefined) =>
  kind === ChatKind.DIRECT || kind === ChatKind.SAVED;

/** The list then has those who are known, and the next mention asks again. */
const ignoreFailure = () => {};

/** Undefined as a query means that the list is closed. */
export function useMentionItems(chatId: string, query: string | undefined) {
  const client = ulmera();
  const { stores } = client;
  const isOpen = query !== undefined;
  // In a topic it is who is in its forum.
  const listId = useDerived(() => {
    const chat = stores.chats.get(chatId);
    return isPersonal(chat?.kind) ? null : communityIdOf(chat);
  }, [stores, chatId]);
  useEffect(() => {
    if (isOpen && listId) void ensureParticipantsLoaded(client, listId);
  }, [client, listId, isOpen]);
  const items = useDerived(() => {
    if (query === undefined || !listId) return [];
    const known = {
      roles: chatPermissions(listId).get().roles,
      members: stores.participants.get(listId) ?? [],
      users: stores.users,
      selfId: stores.selfId.get(),
    };
    return mentionItems(known, query);
  }, [stores, listId, query]);
  useAllMembers(listId, isOpen && items.length < maxRows, ignoreFailure);
  return items;
}

export function useSlashItems(chatId: string, query: string | undefined) {
  const { stores } = ulmera();
  return useDerived(() => {
    if (query === undefined) return [];
    // The bots of a forum answer in its topics too.
    const forumId = uuidToString(stores.chats.get(chatId)?.parentChatId);
    const commands = [chatId, forumId].flatMap((id) => (id && stores.botCommands.get(id)) || []);
    return slashItems(commands, stores.users, query);
  }, [stores, chatId, query]);
}

/** The emoji are loaded when somebody looks for one. */
export function useEmojiItems(query: string | undefined) {
  const language = useLanguage();
  const [index, setIndex] = useState<EmojiIndex | null>(null);
  const isOpen = query !== undefined;
  useEffect(() => {
    if (!isOpen) return;
    // Without them no list opens, and the next shortcut tries again.
    loadEmojiData(language).then(setIndex, () => {});
  }, [isOpen, language]);
  return useMemo(
    () => (index && query !== undefined ? emojiItems(index, query) : []),
    [index, query],
  );
}
