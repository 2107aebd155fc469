import type { Message, Poll, ThreadMeta, Todo } from "@proto/ulmera/v1/domain/timeline_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { PendingAttachment } from "@/client/queue/pending-message";
import type { UlmeraError } from "@/wire/ulmera-error";

/** One emoji under a message. */
export type ReactionSummary = {
  readonly emoji: string;
  /** How many people chose it. */
  readonly count: number;
  readonly isMine: boolean;
  /** At most three, the latest first. */
  readonly recentUserIds: readonly string[];
};

/**
 * One message as a screen shows it, with all that belongs to it. The same object for as long as
 * nothing of it changes. What is still on its way to the service has no `msgId` yet, but the fields
 * at the end.
 */
export type MessageRow = {
  /** "m:" and the message's id, or "p:" and the random id of one that is on its way. */
  readonly key: string;
  readonly msgId: bigint;
  readonly message: Message;
  readonly isOwn: boolean;
  readonly senderId: string | null;
  readonly sender?: User;
  readonly reactions: readonly ReactionSummary[];
  readonly poll?: Poll;
  readonly todo?: Todo;
  readonly threadMeta?: ThreadMeta;
  /** The message that this one answers, as far as it is loaded. */
  readonly replyOriginal?: Message;
  /** What it holds beside words. */
  readonly replyPoll?: Poll;
  readonly replyTodo?: Todo;
  /** The album that the message belongs to. */
  readonly groupedId?: string;
  readonly sendState?: "pending" | "failed";
  readonly sendError?: UlmeraError | null;
  readonly pendingRandomId?: string;
  readonly pendingAttachments?: readonly PendingAttachment[];
};
