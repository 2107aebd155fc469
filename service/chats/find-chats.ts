/*
 * Searches groups, channels and forums by name, a page at a time, and adds to each hit its member
 * count and whether the caller is in it.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { pageNamed, picturesOf } from "../people/found";
import { isMember } from "./access";

export const findChatMethods: Handlers<typeof ChatService> = {
  searchChats({ tx, me }, { query, page: request }) {
    const page = pageOf(request, 50, [""]);
    const [named, ...values] = pageNamed("chats", query, page);
    // A chat without a handle matches only if the caller has a participants row for it. The values
    // follow the question marks: three kinds, the caller, then those of pageNamed.
    const found = tx.tables.chats.where(
      `kind IN (?, ?, ?)
        AND (handle IS NOT NULL OR id IN (SELECT chat FROM participants WHERE user = ?)) AND ${named}`,
      ChatKind.GROUP,
      ChatKind.CHANNEL,
      ChatKind.FORUM,
      me,
      ...values,
    );
    const cut = cutPage(found, page, ({ id }) => [idText(id)]);
    return {
      hits: cut.rows.map((chat) => ({
        chat,
        participantsCount: tx.tables.participants.count("chat = ?", idText(chat.id)),
        isMember: isMember(tx, chat, me),
      })),
      avatarFiles: picturesOf(tx, cut.rows),
      page: cut.page,
    };
  },
};
