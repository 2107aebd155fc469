/*
 * Combines the sync phase, the dial phase and the time of the next retry into the world's one
 * `connection` value. It is written once at the start and again whenever a source changes, until
 * the returned function is called.
 */
import type { Unsubscribe } from "@/lib/store/value-store";
import { DialPhase } from "@/wire/phases";
import type { SocketSupervisor } from "@/wire/socket-supervisor";
import type { SyncEngine } from "../sync/sync-engine";
import type { World } from "../world/world";

/** Keeps the world's `connection` as it is in this tab. */
export function startConnectionProjector(
  world: World,
  engine: Pick<SyncEngine, "phase">,
  supervisor: Pick<SocketSupervisor, "phase" | "nextRetryAt"> | null,
): Unsubscribe {
  // Reads all sources afresh, whichever changed. Without a supervisor, the dial phase is Idle and
  // no retry is due.
  const project = () =>
    world.connection.set({
      sync: engine.phase.get(),
      reconnect: supervisor?.phase.get() ?? DialPhase.Idle,
      nextRetryAtMs: supervisor?.nextRetryAt.get() ?? null,
    });
  project();
  // A missing supervisor leaves undefined in place of two stop functions, hence the optional call
  // below.
  const stops = [engine.phase, supervisor?.phase, supervisor?.nextRetryAt].map((source) =>
    source?.listen(project),
  );
  return () => {
    for (const stop of stops) stop?.();
  };
}
