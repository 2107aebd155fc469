import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import type { ScheduledMessage } from "@proto/ulmera/v1/domain/timeline_pb";
import type { EphemeralEvent } from "@proto/ulmera/v1/events/ephemeral_pb";
import type { SyncEvent } from "@proto/ulmera/v1/events/events_pb";
import type { AuthLostListener } from "@/wire/interceptors/auth";

/** What the sync engine tells its owner. */
export type SyncHooks = {
  /** The service refuses the session; the id is known when an event named it. */
  onAuthLost?: AuthLostListener;
  /** The user belongs to one more chat, which nobody has opened yet. */
  onMembershipGranted?(chatId: string): void;
  /** A message with this random id has arrived: what waits to be sent under it is delivered. */
  onMessageApplied?(randomId: string): void;
  /** A message that was to be sent later was refused, and its words are in the draft now. */
  onWordsReturned?(message: ScheduledMessage): void;
  /** The history of a chat on screen was lost with its place in the stream: load it again. */
  onTimelineRecovered?(timelineId: string): void;
  onNewsPublished?(post: NewsPost): void;
  onNewsChanged?(post: NewsPost): void;
  onNewsRemoved?(postId: string): void;
  /** Something short-lived that the engine itself has no use for. */
  onEphemeral?(event: EphemeralEvent): void;
  /** Called after each event that was applied. */
  onEvent?(event: SyncEvent): void;
};
