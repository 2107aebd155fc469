import type { ValueStore } from "@/lib/store/value-store";
import { coreLog } from "@/wire/core-logger";
import type { AuthLostReason } from "@/wire/interceptors/auth";
import { SyncPhase } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import type { SyncClock } from "./clock";
import type { SyncContext } from "./context";
import { RedialPace } from "./redial-pace";

/** How a stream ended; a reason says that the service refuses the session. */
type Ending = "clean" | "broken" | { refused: AuthLostReason };

export type Run = { generation: number; isCurrent(): boolean };

/**
 * Keeps one stream open after another:
 * streaming → pausing: the stream ended or broke
 * pausing → streaming: the time is up, or `wake`
 * streaming → parked: the service refuses the session
 * parked → streaming: `resumeAuth`
 */
export class StreamLoop {
  readonly #context: SyncContext;
  readonly #clock: SyncClock;
  readonly #phase: ValueStore<SyncPhase>;
  #isParked = false;
  #renewals = 0;
  #endPause = () => {};
  #unpark = () => {};

  constructor(context: SyncContext, clock: SyncClock, phase: ValueStore<SyncPhase>) {
    this.#context = context;
    this.#clock = clock;
    this.#phase = phase;
  }

  get isParked(): boolean {
    return this.#isParked;
  }

  /** Goes on until the run is over. `stream` resolves or fails when the stream that it opens ends. */
  async run(run: Run, stream: () => Promise<void>): Promise<void> {
    let pace = new RedialPace();
    while (run.isCurrent()) {
      const openedAt = this.#clock.now();
      const renewalsBefore = this.#renewals;
      const ending = await this.#endingOf(stream());
      if (!run.isCurrent()) return;
      if (typeof ending === "object") {
        // Renewed while the answer was on its way, the session that was refused is the old one.
        if (renewalsBefore === this.#renewals) await this.#park(run, ending.refused);
        pace = new RedialPace();
        continue;
      }
      const lastedMs = this.#clock.now() - openedAt;
      const { delayMs, isBroken } = pace.next(ending === "broken", lastedMs);
      if (isBroken) this.#phase.set(SyncPhase.Reconnecting);
      this.#context.telemetry.event("sync.reconnect.scheduled", {
        delayMs,
        broke: isBroken,
        fastEndStreak: pace.fastEnds,
      });
      await this.#pause(delayMs);
    }
  }

  /** Cuts a pause short. A refused session stays refused. */
  wake(): void {
    this.#endPause();
  }

  resumeAuth(): void {
    this.#renewals++;
    this.#unpark();
  }

  async #endingOf(stream: Promise<void>): Promise<Ending> {
    try {
      await stream;
      return "clean";
    } catch (cause) {
      const { code, message, scope, kind } = UlmeraError.from(cause);
      const isRevoked = scope === "auth" && kind === "sessionRevoked";
      if (isRevoked || code === StatusCode.Unauthenticated) {
        const reason = isRevoked ? "revoked" : "rejected";
        const about = { reason, message, kind };
        coreLog.warn("sync channel auth refused — parking until a new pass", about);
        return { refused: reason };
      }
      if (code === StatusCode.Cancelled) return "clean";
      coreLog.warn("sync channel broken", { code, message, scope, kind });
      return "broken";
    }
  }

  #pause(ms: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, ms);
      this.#endPause = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }

  async #park(run: Run, reason: AuthLostReason): Promise<void> {
    const { telemetry, hooks } = this.#context;
    telemetry.event("sync.authLost", { generation: run.generation, reason });
    this.#isParked = true;
    this.#phase.set(SyncPhase.Reconnecting);
    await new Promise<void>((resolve) => {
      // Armed first: the owner may have a new session at once.
      this.#unpark = resolve;
      hooks.onAuthLost?.(reason, "");
    });
    this.#isParked = false;
    if (run.isCurrent()) telemetry.event("sync.authResumed");
  }
}
