import type { OperationTelemetry } from "@/telemetry/operations";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import { coreLog } from "@/wire/core-logger";
import { UlmeraError } from "@/wire/ulmera-error";
import { meaningOf } from "../errors/failure-meaning";
import { IntentStore, type IntentStoreOptions } from "./intent-store";
import { RetryPause } from "./retry-pause";

export type IntentQueueOptions<Value> = IntentStoreOptions<Value> & {
  /** Resolves when the service has taken the value. */
  send(key: string, value: Value): Promise<void>;
  screen: IntentScreen<Value>;
};

/** Where the user sees what they did before the service has it. */
export type IntentScreen<Value> = {
  show(key: string, value: Value): void;
  /** The service has taken the value that is shown, or refused it. */
  settle(key: string, isTaken: boolean): void;
  /** Nothing is shown from here any more. */
  forgetAll(): void;
};

/**
 * Delivers values of which only the latest counts: how far somebody has read, their draft, their
 * reactions. A key has one request on its way at a time, and then one more if it changed meanwhile.
 */
export class IntentQueue<Value> {
  readonly #kind: string;
  readonly #send: (key: string, value: Value) => Promise<void>;
  readonly #screen: IntentScreen<Value>;
  readonly #telemetry: OperationTelemetry;
  readonly #store: IntentStore<Value>;
  /** What the service hasn't taken yet. */
  readonly #values = new Map<string, Value>();
  readonly #traces = new Map<string, TraceCarrier>();
  readonly #inFlight = new Set<string>();
  readonly #pause = new RetryPause(() => void this.pump());
  readonly #unregister: () => void;
  #isStopped = false;
  /** Another tab delivers, and this one shows what that one does. */
  #isFollowing = false;

  constructor(options: IntentQueueOptions<Value>) {
    this.#kind = options.kind;
    this.#send = options.send;
    this.#screen = options.screen;
    this.#telemetry = options.telemetry;
    this.#store = new IntentStore(options);
    this.#unregister = this.#telemetry.state(`queue.intents.${this.#kind}`, () => ({
      pending: this.#values.size,
      inflight: this.#inFlight.size,
      persisting: this.#store.writing,
      retryDelayMs: this.#pause.delayMs,
      retryScheduled: this.#pause.isRunning,
      keys: [...this.#values.keys()],
    }));
  }

  /**
   * Takes the place of an earlier value that isn't delivered yet. Resolves when it is on the disk,
   * with false when it can't be there.
   */
  set(key: string, value: Value): Promise<boolean> {
    const operation = this.#telemetry.start(`queue.intent.${this.#kind}.set`, { key });
    this.#values.set(key, value);
    this.#traces.set(key, operation.context);
    this.#show(key, value);
    const storing = this.#store.put(key, value, operation.context);
    void this.pump();
    return storing.finally(() => operation.end());
  }

  /** Keeps a larger value that isn't delivered yet. */
  setMax(this: IntentQueue<bigint>, key: string, value: bigint): void {
    const held = this.#values.get(key);
    if (held === undefined || value > held) void this.set(key, value);
  }

  /** Goes on with what an earlier page didn't get delivered. */
  restore(): Promise<void> {
    return this.#telemetry.run(`queue.intent.${this.#kind}.restore`, async () => {
      for await (const { key, value, trace } of this.#store.loadAll()) {
        if (this.#values.has(key)) continue;
        this.#values.set(key, value);
        this.#traces.set(key, trace);
        this.#show(key, value);
      }
      if (this.#values.size > 0) this.kick();
    });
  }

  /** From another tab, whose value may be older than the one here. */
  adopt(key: string, value: Value): void {
    if (!this.#values.has(key)) void this.set(key, value);
  }

  /** This tab delivers from now on. */
  lead(): void {
    this.#isFollowing = false;
    for (const [key, value] of this.#values) this.#show(key, value);
  }

  /** While another tab delivers, it gets what is here. What it doesn't take is delivered here. */
  async handOver(
    give: (key: string, value: Value) => Promise<unknown>,
    isFollowing: () => boolean,
  ): Promise<void> {
    this.#isFollowing = true;
    this.#screen.forgetAll();
    for (const [key, value] of [...this.#values]) {
      try {
        await give(key, value);
        if (!isFollowing()) return;
        if (this.#values.get(key) !== value) continue;
        this.#values.delete(key);
        this.#traces.delete(key);
      } catch (error) {
        coreLog.warn("intent: not handed over", { kind: this.#kind, key }, error);
      }
    }
  }

  /** Something changed for the better: tries at once, and soon again. */
  kick(): void {
    this.#pause.reset();
    void this.pump();
  }

  /** Several may run at once; each leaves alone what another is delivering. */
  async pump(): Promise<void> {
    for (const key of [...this.#values.keys()]) {
      while (!this.#isStopped && this.#values.has(key) && !this.#inFlight.has(key)) {
        if (!(await this.#deliver(key, this.#values.get(key) as Value))) break;
      }
    }
  }

  /** For good: the next session has queues of its own. */
  stop(): void {
    this.#isStopped = true;
    this.#pause.stop();
    this.#screen.forgetAll();
    this.#unregister();
  }

  /** False when the value has to wait for the next try. */
  async #deliver(key: string, value: Value): Promise<boolean> {
    const kind = this.#kind;
    const links = [this.#traces.get(key) ?? {}];
    const name = `queue.intent.${kind}.delivery`;
    const operation = this.#telemetry.start(name, { key }, undefined, links);
    this.#inFlight.add(key);
    try {
      await operation.run(() => this.#send(key, value));
      this.#pause.reset();
      await this.#settle(key, value, true);
      operation.event("queue.intent.confirmed", { kind, key });
      operation.end();
      return true;
    } catch (cause) {
      const error = UlmeraError.from(cause);
      operation.end(error);
      if (this.#isStopped) return false;
      if (meaningOf(error) !== "refused") {
        this.#retryLater(key);
        return false;
      }
      coreLog.warn("intent: rejected, dropped", { kind, key }, error);
      this.#telemetry.event("queue.intent.rejected", { kind, key });
      await this.#settle(key, value, false);
      return true;
    } finally {
      this.#inFlight.delete(key);
    }
  }

  /** What is read from the disk or asked for by another tab may come when the role is lost already. */
  #show(key: string, value: Value): void {
    if (!this.#isFollowing) this.#screen.show(key, value);
  }

  #retryLater(key: string): void {
    // Many keys fail together when the line is lost: that is one failure.
    if (this.#pause.isRunning) return;
    const { delayMs } = this.#pause;
    this.#telemetry.event("queue.intent.retry.scheduled", { kind: this.#kind, key, delayMs });
    this.#pause.start();
  }

  /** Unless a newer value took its place. */
  async #settle(key: string, value: Value, isTaken: boolean): Promise<void> {
    if (this.#values.get(key) !== value) return;
    this.#values.delete(key);
    this.#traces.delete(key);
    this.#screen.settle(key, isTaken);
    await this.#store.del(key);
  }
}
