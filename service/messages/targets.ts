/*
 * Turns the target of a request into the timeline to write to. A timeline id passes through as it
 * is, and whether the sender may write there is left to the sending itself. A user id leads to the
 * chat the two already have, or for oneself to the saved messages. Only when there is none do the
 * checks on the other person run, and then a direct chat is opened.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { SendTarget } from "@proto/ulmera/v1/rpc/timeline_pb";
import { findDirectChat, openDirectChat } from "../chats/membership";
import { idText } from "../core/ids";
import { invalid, notFound, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { hasBlocked, requireAllowed } from "../people/privacy";

/** Where a message goes. A direct chat that wasn't there is opened, when the other one allows it. */
export function openTarget(
  tx: Transaction,
  senderId: string,
  target: SendTarget | undefined,
): { timelineId: string; createdChat?: Chat } {
  const to = target?.to;
  if (to?.case === "timelineId") return { timelineId: idText(to.value) };
  if (to?.case !== "userId") throw invalid("the message goes nowhere");
  const userId = idText(to.value);
  const known =
    userId === senderId
      ? tx.tables.chats.first("owner = ? AND kind = ?", senderId, ChatKind.SAVED)
      : findDirectChat(tx, senderId, userId);
  // An existing chat skips the checks below, and createdChat stays unset, so the caller can tell
  // it from a new one.
  if (known) return { timelineId: idText(known.timelineId) };
  requireOpenToMessages(tx, userId, senderId);
  const createdChat = openDirectChat(tx, senderId, userId);
  return { timelineId: idText(createdChat.timelineId), createdChat };
}

function requireOpenToMessages(tx: Transaction, userId: string, senderId: string): void {
  const user = tx.tables.users.get(userId);
  // A deleted account gets the same answer as one that never existed.
  if (!user || user.deleted) throw notFound("user");
  if (hasBlocked(tx, userId, senderId)) throw refuse("user", "blocked");
  requireAllowed(tx, userId, "privacyDm", senderId);
}
