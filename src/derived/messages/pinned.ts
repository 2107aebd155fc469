import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { TableStore } from "@/lib/store/table-store";

export type PinnedMessages = {
  /** By rising ids. */
  readonly messages: readonly Message[];
  /** That of the timeline's pins when they were loaded. */
  readonly revision?: number;
  readonly loading: boolean;
  /** The service has never said what they are. */
  readonly isUnknown?: boolean;
};

/** By timeline: its pinned messages, as far as somebody looked at the chat. */
export const pinnedByTimeline = new TableStore<PinnedMessages>();
