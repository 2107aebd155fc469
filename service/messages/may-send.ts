import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { requireRight, requireWriter, rightsOf } from "../chats/access";
import { idText } from "../core/ids";
import { invalid, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { hasBlocked } from "../people/privacy";

/** Refuses whom the other one of a direct chat has blocked: nothing new reaches that person. */
export function requireUnblocked(tx: Transaction, chat: Chat, userId: string): void {
  if (chat.kind !== ChatKind.DIRECT) return;
  const other = [chat.dmUserAId, chat.dmUserBId].map(idText).find((id) => id !== userId);
  if (other && hasBlocked(tx, other, userId)) throw refuse("user", "blocked");
}

/** Refuses what a person may not write here. The order decides which reason they are told. */
export function requireMaySend(
  tx: Transaction,
  timelineId: string,
  senderId: string,
  kinds: readonly ContentKind[],
): Chat {
  const chat = requireWriter(tx, timelineId, senderId);
  requireUnblocked(tx, chat, senderId);
  if (chat.kind === ChatKind.FORUM) throw invalid("the messages of a forum belong to its topics");
  requireMaySay(tx, chat, timelineId, senderId, kinds);
  return chat;
}

/**
 * Refuses a writer whom the chat's rules keep from saying these kinds of things: anew, and by changing
 * what they said when they still had the right.
 */
export function requireMaySay(
  tx: Transaction,
  chat: Chat,
  timelineId: string,
  userId: string,
  kinds: readonly ContentKind[] = [],
): void {
  // Whoever is in a call may write there: the chat's own rules are for its own messages.
  const isOfCall = idText(chat.timelineId) !== timelineId;
  if (chat.kind === ChatKind.CHANNEL && !isOfCall) {
    requireRight(tx, chat, userId, ChatPermission.POST_MESSAGES);
  }
  requireAllowedKinds(tx, chat, timelineId, userId, kinds);
  const rights = rightsOf(tx, chat, userId);
  if (chat.isClosed && !isOfCall && !rights.has(ChatPermission.MANAGE_TOPICS)) {
    throw refuse("chat", "topicClosed");
  }
}

/** Refuses the kinds of content that the timeline's policy forbids. */
function requireAllowedKinds(
  tx: Transaction,
  chat: Chat,
  timelineId: string,
  senderId: string,
  kinds: readonly ContentKind[],
): void {
  const forbidden = tx.tables.timelines.get(timelineId)?.forbidden ?? [];
  const contentKind = kinds.find((kind) => forbidden.includes(kind));
  if (!contentKind) return;
  if (rightsOf(tx, chat, senderId).has(ChatPermission.OVERRIDE_CONTENT_POLICY)) return;
  throw refuse("timeline", "contentForbidden", { contentKind });
}

/** The time in which only so many messages are taken from one person. */
const FLOOD_MS = 3000;

/** Refuses what was just sent when too much was sent shortly before; the last check of all. */
export function requirePatience(
  tx: Transaction,
  timelineId: string,
  senderId: string,
  justSent: number,
): void {
  const { floodAfter } = tx.limits;
  if (floodAfter === Number.POSITIVE_INFINITY) return;
  // Service messages, which say what somebody did, are texts without words: they don't count.
  const earlier = tx.database.one<{ created: number }>(
    `SELECT created FROM messages WHERE timeline = ? AND sender = ? AND (kind <> ? OR words <> '')
      ORDER BY id DESC LIMIT 1 OFFSET ?`,
    timelineId,
    senderId,
    ContentKind.TEXT,
    justSent + floodAfter - 1,
  );
  const rest = earlier ? earlier.created + FLOOD_MS - tx.now : 0;
  if (rest > 0) {
    throw refuse("timeline", "floodWait", { retryAfterSeconds: Math.ceil(rest / 1000) });
  }
}
