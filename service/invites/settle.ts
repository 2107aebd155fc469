import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { dismissGuests } from "../calls/dismissal";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { forgetNotificationsAbout, removeNotifications } from "../notifications/notify";

/** Links and join requests are the business of those who manage a chat's invites, nobody else's. */
export const forManagers = { needs: ChatPermission.MANAGE_INVITES };

/**
 * Ends an invitation, a request or a link, however it was answered: it leaves the lists and bells of
 * everybody concerned.
 */
export function settleInvite(tx: Transaction, invite: Invite): void {
  const { id: inviteId, kind } = invite;
  tx.tables.invites.delete(idText(inviteId));
  if (kind.case === "callLink") dismissGuests(tx, idText(inviteId));
  for (const userId of peopleOf(invite)) {
    tx.toUser(userId, { case: "inviteResolved", value: { inviteId } });
  }
  if (kind.case === "chatLink" || kind.case === "callLink" || kind.case === "chatJoinRequest") {
    const chatId = idText(kind.value.chatId);
    tx.toChat(chatId, { case: "inviteRemoved", value: { inviteId } }, forManagers);
  }
  forgetNotificationsAbout(tx, "invite", idText(inviteId));
}

/** Who sent an invitation or request, and to whom. */
function peopleOf({ kind }: Invite): string[] {
  switch (kind.case) {
    case "chatInvite":
    case "dmRequest":
      return [kind.value.fromUserId, kind.value.toUserId].map(idText);
    case "chatJoinRequest":
      return [idText(kind.value.fromUserId)];
    default:
      return [];
  }
}

/** Requests to join leave the bell of whoever may not answer them any more. */
export function forgetRequests(tx: Transaction, chatId: string, userId: string): void {
  const rows = tx.database.all<{ id: string }>(
    `SELECT id FROM notifications WHERE user = ? AND invite IN
      (SELECT id FROM invites WHERE chat = ? AND kind = 'chatJoinRequest')`,
    userId,
    chatId,
  );
  removeNotifications(
    tx,
    userId,
    rows.map(({ id }) => id),
  );
}

/** The invitations of somebody who was thrown out let nobody in any more. */
export function settleInvitesFrom(tx: Transaction, chatId: string, userId: string): void {
  const waiting = tx.tables.invites.where(
    "chat = ? AND kind = 'chatInvite' AND sender = ?",
    chatId,
    userId,
  );
  for (const invite of waiting) settleInvite(tx, invite);
}

/** Whatever waited to bring a person into a chat is pointless once they are in, or banned. */
export function settleInvitesInto(tx: Transaction, chatId: string, userId: string): void {
  const waiting = tx.tables.invites.where(
    `chat = ? AND ((kind = 'chatInvite' AND receiver = ?) OR (kind = 'chatJoinRequest' AND sender = ?))`,
    chatId,
    userId,
    userId,
  );
  for (const invite of waiting) settleInvite(tx, invite);
}

/** Who blocks somebody has answered whatever that person asked of them. */
export function settleInvitesOf(tx: Transaction, senderId: string, receiverId: string): void {
  const waiting = tx.tables.invites.where("sender = ? AND receiver = ?", senderId, receiverId);
  for (const invite of waiting) settleInvite(tx, invite);
}

/** Two people who have a direct chat need no request for one. */
export function settleDmRequests(tx: Transaction, userId: string, otherId: string): void {
  const waiting = tx.tables.invites.where(
    "kind = 'dmRequest' AND ((sender = ? AND receiver = ?) OR (receiver = ? AND sender = ?))",
    userId,
    otherId,
    userId,
    otherId,
  );
  for (const invite of waiting) settleInvite(tx, invite);
}
