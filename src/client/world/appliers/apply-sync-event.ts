import type { SyncEvent } from "@proto/ulmera/v1/events/events_pb";
import type { World } from "../world";
import { applyChatEvent } from "./chat-events";
import type { ApplierHooks } from "./effects";
import { applyTimelineEvent } from "./timeline-events";
import { applyUserEvent } from "./user-events";

/** Writes what an event says into the world. `seq` is its number in its stream. */
export function applySyncEvent(
  world: World,
  { bundle, kind }: SyncEvent,
  hooks: ApplierHooks = {},
  seq?: bigint,
): void {
  world.introduce(bundle);
  if (kind.case === "user") applyUserEvent(world, kind.value, hooks);
  else if (kind.case === "chat") applyChatEvent(world, kind.value, hooks, seq);
  else if (kind.case === "timeline") applyTimelineEvent(world, kind.value, hooks);
}
