import type { TraceCarrier } from "@/telemetry/trace-carrier";

const KEPT_MS = 600_000;
const MOST = 1000;

type EchoContext = { origin: TraceCarrier; delivery: TraceCarrier; atMs: number };

/** Remembers for a while what was sent, to link the message that comes back over the stream to it. */
export class EchoContexts {
  /** The oldest first. */
  readonly #contexts = new Map<string, EchoContext>();

  note(randomId: string, context: EchoContext): void {
    this.#contexts.delete(randomId);
    this.#contexts.set(randomId, context);
    for (const [oldId, { atMs }] of this.#contexts) {
      if (this.#contexts.size <= MOST && context.atMs - atMs <= KEPT_MS) return;
      this.#contexts.delete(oldId);
    }
  }

  take(randomId: string, nowMs: number): EchoContext | null {
    const context = this.#contexts.get(randomId);
    this.#contexts.delete(randomId);
    return context && nowMs - context.atMs <= KEPT_MS ? context : null;
  }
}
