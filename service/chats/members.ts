/*
 * Lists a chat's members and lets a member set or clear their own nickname there.
 */
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { plainLine, textOf } from "../core/texts";
import { requireCommunity, requireMember, rootOf } from "./access";
import { requireParticipant } from "./roles";

const NICKNAME = 64;

export const memberMethods: Handlers<typeof ChatService> = {
  listParticipants({ tx, me }, request) {
    const chat = requireMember(tx, idText(request.chatId), me);
    const page = pageOf(request.page, 100, [""]);
    // Continuing after the last user id keeps pages steady while people come and go. With a limit
    // of 20 it reads 21 rows, the extra one showing that more follow.
    const found = tx.tables.participants.where(
      "chat = ? AND user > ? ORDER BY user LIMIT ?",
      idText(rootOf(tx, chat).id),
      ...page.after,
      page.limit + 1,
    );
    const cut = cutPage(found, page, ({ userId }) => [idText(userId)]);
    return { participants: cut.rows, page: cut.page };
  },

  setNickname({ tx, me }, request) {
    const chat = requireCommunity(tx, idText(request.chatId), me);
    // A missing or empty nickname ends as undefined, which clears the one set before.
    const nickname = textOf(plainLine(request.nickname ?? ""), NICKNAME) || undefined;
    // The spread carries the member's other fields over into the row that is put back.
    const participant = { ...requireParticipant(tx, chat, me), nickname };
    tx.tables.participants.put(participant);
    tx.toChat(idText(chat.id), { case: "participantUpdated", value: { participant } });
    return { me: participant };
  },
};
