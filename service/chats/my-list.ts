/*
 * Stores each person's folders and their settings for single chats. Rows are kept under the
 * caller's id and changes are sent with toUser, so they reach the caller and not the chat.
 */
import { create } from "@bufbuild/protobuf";
import { ChatUserSettingsSchema, FolderSchema } from "@proto/ulmera/v1/domain/chat_pb";
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { idOf, idsOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { notFound } from "../core/refusals";
import { nameOf } from "../core/texts";
import { requireMember } from "./access";

const TITLE = 32;

/** How a person has arranged their own chat list: folders, pins, muted and archived chats. */
export const myListMethods: Handlers<typeof ChatService> = {
  upsertFolder({ tx, me }, request) {
    // An id that is sent must be one of the caller's folders already; without one a new id is
    // drawn, so clients don't choose ids themselves.
    const knownId = idText(request.folderId);
    if (knownId && !tx.tables.folders.has(me, knownId)) throw notFound("folder");
    // Built anew from the request, so an update has to send the whole folder: an emoji left out is
    // gone, and so are chats left out.
    const folder = create(FolderSchema, {
      id: idOf(knownId || tx.newId()),
      title: nameOf(request.title, TITLE),
      emoji: request.emoji || undefined,
      ord: request.ord,
      chatIds: idsOf([...new Set(request.chatIds.map(idText))]),
    });
    tx.tables.folders.put(folder, me);
    tx.toUser(me, { case: "folderUpserted", value: { folder } });
    return { folder };
  },

  deleteFolder({ tx, me }, { folderId }) {
    if (!tx.tables.folders.delete(me, idText(folderId))) throw notFound("folder");
    tx.toUser(me, { case: "folderRemoved", value: { folderId } });
    return {};
  },

  updateChatUserSettings({ tx, me }, { chatId, pinned, mutedUntilMs, isArchived }) {
    const chat = requireMember(tx, idText(chatId), me);
    const before =
      tx.tables.chatSettings.get(me, idText(chatId)) ??
      create(ChatUserSettingsSchema, { chatId: chat.id });
    // Unlike a folder, a field left out here keeps its value. Pinning stores the present time and
    // unpinning clears it; a mute of 0 becomes undefined, which ends it; isArchived false is
    // stored, since ?? passes over only null and undefined.
    const settings = {
      ...before,
      pinnedAtMs: pinned === undefined ? before.pinnedAtMs : pinned ? BigInt(tx.now) : undefined,
      mutedUntilMs: mutedUntilMs === undefined ? before.mutedUntilMs : mutedUntilMs || undefined,
      isArchived: isArchived ?? before.isArchived,
    };
    tx.tables.chatSettings.put(settings, me);
    tx.toUser(me, { case: "chatUserSettingsUpdated", value: { settings } });
    return { settings };
  },
};
