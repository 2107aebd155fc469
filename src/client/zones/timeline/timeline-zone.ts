/*
 * Joins seven groups of operations into one flat object. They share a context made of the caller's
 * options, a telemetry object and a runner for the timeline zone, so they all work on the same
 * world and queue. The groups are spread in turn, so a name used twice would come from the later
 * one.
 */
import { OperationTelemetry } from "@/telemetry/operations";
import { zoneOperations } from "../zone-operation";
import type { TimelineContext, TimelineZoneOptions } from "./context";
import { messageLists } from "./lists";
import { messageActions } from "./message-actions";
import { opening } from "./opening";
import { pollsAndTodos } from "./polls-and-todos";
import { reading } from "./reading";
import { sending } from "./sending";
import { writing } from "./writing";

export type TimelineZone = ReturnType<typeof createTimelineZone>;

/** Everything that screens do with messages. What comes of it stands in the world. */
export function createTimelineZone(options: TimelineZoneOptions) {
  const telemetry = options.telemetry ?? new OperationTelemetry();
  const run = zoneOperations("timeline", telemetry);
  // telemetry comes after the spread, or an undefined one in the options would replace the
  // default.
  const context: TimelineContext = { ...options, telemetry, run };
  return {
    ...sending(context),
    ...messageActions(context),
    ...opening(context),
    ...reading(context),
    ...writing(context),
    ...pollsAndTodos(context),
    ...messageLists(context),
  };
}
