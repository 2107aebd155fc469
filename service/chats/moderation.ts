/*
 * Kicks, bans and unbans people in a community and lists its bans. The three acting handlers get
 * the chat and the person from requireTarget, which throws on a bad target, so they go on with a
 * checked pair. Kick and ban settle invitations first and then end the membership through getOut.
 * A ban is a row apart from membership: it can be laid on somebody outside, and lifting it brings
 * nobody back in.
 */
import { create } from "@bufbuild/protobuf";
import { ChatBanSchema, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { idOf, idsOf, idText } from "../core/ids";
import type { Call, Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { invalid, notFound, refuse } from "../core/refusals";
import { findJoinRequest } from "../invites/invitations";
import { settleInvitesFrom, settleInvitesInto } from "../invites/settle";
import { notify } from "../notifications/notify";
import { isBanned, isMember, requireCommunity, requireRight } from "./access";
import { getOut } from "./membership";
import { report } from "./report";

/** The chat and the person that a moderator acts on. */
function requireTarget(
  { tx, me }: Call,
  request: { chatId?: Uuid; userId?: Uuid },
  right: ChatPermission,
) {
  const chat = requireCommunity(tx, idText(request.chatId), me);
  // The right is checked before the person is looked up, so a caller without it isn't told whether
  // that user exists.
  requireRight(tx, chat, me, right);
  const userId = idText(request.userId);
  if (!tx.tables.users.has(userId)) throw notFound("user");
  // Stands before the check for the caller, so an owner who names themselves is refused as the
  // owner.
  if (userId === idText(chat.ownerUserId)) throw refuse("chat", "ownerImmutable");
  if (userId === me) throw invalid("that is the caller");
  return { chat, chatId: idText(chat.id), userId };
}

/** Taking people out of a chat and keeping them out. Who is out already stays so without a word. */
export const moderationMethods: Handlers<typeof ChatService> = {
  kickParticipant(call, request) {
    const { tx, me } = call;
    const { chat, chatId, userId } = requireTarget(call, request, ChatPermission.KICK);
    if (!isMember(tx, chat, userId)) return {};
    settleInvitesFrom(tx, chatId, userId);
    getOut(tx, chat, userId);
    const value = { userId: request.userId, byUserId: idOf(me) };
    report(tx, chat, me, { case: "memberKicked", value });
    tx.toChat(chatId, { case: "participantKicked", value: { userId: request.userId } });
    return {};
  },

  banParticipant(call, request) {
    const { tx, me } = call;
    const { chat, chatId, userId } = requireTarget(call, request, ChatPermission.BAN);
    if (isBanned(tx, chat, userId)) return {};
    // Read before the steps below settle what is pending between the person and the chat;
    // afterwards the request might not be found.
    const hasAsked = findJoinRequest(tx, chatId, userId) !== undefined;
    const ban = create(ChatBanSchema, { userId: request.userId });
    tx.tables.bans.put(ban, chatId);
    settleInvitesInto(tx, chatId, userId);
    settleInvitesFrom(tx, chatId, userId);
    // Kept for the notification further down, because getOut deletes the participant that a later
    // check would look for.
    const wasMember = isMember(tx, chat, userId);
    if (wasMember) {
      getOut(tx, chat, userId);
      // Clients count one member less for it, so a ban of somebody outside goes without.
      tx.toChat(chatId, { case: "participantBanned", value: { ban } });
    }
    const value = { userId: request.userId, byUserId: idOf(me) };
    // The report is made for somebody outside too; only participantBanned and the notification
    // depend on how they stood to the chat.
    report(tx, chat, me, { case: "memberBanned", value });
    // Anybody can make a group and ban strangers from it, to write its name into their bells.
    if (wasMember || hasAsked) {
      notify(tx, userId, {
        kind: NotificationKind.BANNED,
        chatId: chat.id,
        actorUserIds: idsOf([me]),
        snippet: chat.title,
      });
    }
    return {};
  },

  unbanParticipant(call, request) {
    const { tx } = call;
    const { chatId, userId } = requireTarget(call, request, ChatPermission.BAN);
    // The delete tells whether there was a ban. Unbanning somebody who isn't banned succeeds and
    // sends no event.
    if (tx.tables.bans.delete(chatId, userId)) {
      tx.toChat(chatId, { case: "participantUnbanned", value: { userId: request.userId } });
    }
    return {};
  },

  // Reading the list takes the same right as banning; being a member isn't enough.
  listBans({ tx, me }, request) {
    const chat = requireCommunity(tx, idText(request.chatId), me);
    requireRight(tx, chat, me, ChatPermission.BAN);
    const page = pageOf(request.page, 100, [""]);
    const found = tx.tables.bans.where(
      "chat = ? AND user > ? ORDER BY user LIMIT ?",
      idText(chat.id),
      ...page.after,
      page.limit + 1,
    );
    const cut = cutPage(found, page, ({ userId }) => [idText(userId)]);
    return { bans: cut.rows, page: cut.page };
  },
};
