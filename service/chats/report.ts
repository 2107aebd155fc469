import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { type Message, MessageActionSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { hourMs } from "@/lib/durations";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { deleteMessages, showChanged } from "../messages/change";
import { postAction } from "../messages/post";
import { moveMark, tellReadState } from "../messages/read-state";
import { memberIds } from "./access";

type Action = Parameters<typeof postAction>[3];

type Passage = Extract<Action, { case: "memberJoined" | "memberLeft" }>;

/** How long who came or went is told of no more when they do so again. */
const QUIET_MS = hourMs;

const isPassage = ({ action }: Message) =>
  action?.kind.case === "memberJoined" || action?.kind.case === "memberLeft";

/** Taken back: what people write themselves has a random id. */
const wasPassage = ({ isDeleted, randomId }: Message) => isDeleted && !randomId;

/**
 * Writes into a chat that somebody came or went: whoever does so all the time would fill it alone. So
 * within the hour their return takes back that they left, and what they do after that changes what
 * stands there: the last word on them is true, and nobody's bell rings for it.
 */
export function reportPassage(tx: Transaction, chat: Chat, userId: string, action: Passage): void {
  const recent = recentPassages(tx, chat, userId);
  const standing = recent.filter(isPassage);
  const last = standing.at(-1);
  if (last && standing.length > 1) deleteMessages(tx, chat, [last]);
  else if (last && recent.length > 1) {
    showChanged(tx, { ...last, action: create(MessageActionSchema, { kind: action }) });
  } else report(tx, chat, userId, action);
}

/** Told or taken back within the hour, and since others removed the person: that they are back is news. */
function recentPassages(tx: Transaction, chat: Chat, userId: string): Message[] {
  const wordless = (whose: "sender = ?" | "sender <> ?") =>
    tx.tables.messages.where(
      `timeline = ? AND created > ? AND words = '' AND ${whose} ORDER BY id`,
      idText(chat.timelineId),
      tx.now - QUIET_MS,
      userId,
    );
  const own = wordless("sender = ?").filter((message) => isPassage(message) || wasPassage(message));
  if (own.length === 0) return own;
  const removal = wordless("sender <> ?").findLast((message) => removedBy(message) === userId);
  return removal ? own.filter(({ msgId }) => msgId > removal.msgId) : own;
}

/** Whom a message tells to have been removed. */
function removedBy({ action }: Message): string | null {
  const kind = action?.kind;
  const isRemoval = kind?.case === "memberKicked" || kind?.case === "memberBanned";
  return isRemoval ? idText(kind.value.userId) : null;
}

/**
 * Writes into a chat what somebody did there. A forum shows its topics and never its own messages,
 * so nobody could read these: they count as read.
 */
export function report(tx: Transaction, chat: Chat, userId: string, action: Action): void {
  const { msgId } = postAction(tx, chat, userId, action);
  if (chat.kind !== ChatKind.FORUM) return;
  const timelineId = idText(chat.timelineId);
  for (const memberId of memberIds(tx, chat)) {
    moveMark(tx, memberId, timelineId, Number(msgId));
    // Also whoever isn't connected now: their devices count, but can't know that this is read.
    tellReadState(tx, memberId, timelineId);
  }
}
