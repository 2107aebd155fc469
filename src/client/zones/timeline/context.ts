import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import type { Intents } from "../../queue/intents";
import type { SendQueue } from "../../queue/send-queue";
import type { SyncEngine } from "../../sync/sync-engine";
import type { World } from "../../world/world";
import type { RunOperation } from "../zone-operation";

export type TimelineZoneOptions = {
  world: World;
  rpc: RpcClients["timeline"];
  queue: SendQueue;
  engine: Pick<SyncEngine, "openTimeline">;
  /** Asked at every use: other queues take their place when the offline cache opens. */
  intents: () => Intents;
  telemetry?: OperationTelemetry;
};

/** What the parts of the timeline zone share. */
export type TimelineContext = Required<TimelineZoneOptions> & { run: RunOperation };
