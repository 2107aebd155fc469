import { OperationTelemetry } from "@/telemetry/operations";
import type { SyncEngine } from "../sync/sync-engine";

/** Tells the sync engine whose presence the screens show. */
export class PresenceZone {
  constructor(
    private readonly engine: Pick<SyncEngine, "setPresenceInterest">,
    private readonly telemetry = new OperationTelemetry(),
  ) {}

  /** An empty list ends the interest of this source. */
  setInterest(source: string, userIds: readonly string[]): void {
    this.telemetry.event("presence.interest", { source, users: userIds.length });
    this.engine.setPresenceInterest(source, userIds);
  }
}
