import type { OperationTelemetry } from "@/telemetry/operations";
import { sanitizeTraceCarrier, type TraceCarrier } from "@/telemetry/trace-carrier";
import { TabRole } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { deserializeError, type SerializedError, serializeError } from "./copied-errors";

const PATIENCE_MS = 30_000;

/** By name: what other tabs may ask the master to do. */
export type ZoneRegistry = Readonly<Record<string, object>>;

type InvokeMessage = {
  kind: "invoke";
  requestId: string;
  zone: string;
  method: string;
  args: unknown[];
  trace: TraceCarrier;
};

type BridgeMessage =
  | InvokeMessage
  /** A master is there: what nobody has begun yet is for it. */
  | { kind: "ready" }
  /** The master has begun with it. */
  | { kind: "taken"; requestId: string }
  | { kind: "result"; requestId: string; ok: true; value: unknown }
  | { kind: "result"; requestId: string; ok: false; value: SerializedError };

type PendingCall = {
  message: InvokeMessage;
  isTaken: boolean;
  resolve(value: unknown): void;
  reject(error: unknown): void;
  timer: ReturnType<typeof setTimeout>;
};

/**
 * Carries calls of zones from the other tabs to the master, and what comes of them back. A call that
 * no master has begun waits for the next one.
 *
 * stopped → master: does what others ask for, and what this tab itself still waits for
 * stopped → slave: asks the master
 * any → stopped: `stop`, and every call that waits fails
 */
export class ActionBridge {
  readonly #channel: BroadcastChannel;
  readonly #tabId: string;
  readonly #telemetry: OperationTelemetry;
  readonly #isStillMaster: () => Promise<boolean>;
  readonly #pending = new Map<string, PendingCall>();
  /** Calls of other tabs, which may ask again before they hear that theirs is taken. */
  readonly #served = new Set<string>();
  #lastRequest = 0;
  #run: AbortController | null = null;

  /** `isStillMaster` is asked before each call that another tab sent. */
  constructor(
    channel: BroadcastChannel,
    tabId: string,
    telemetry: OperationTelemetry,
    isStillMaster: () => Promise<boolean>,
  ) {
    this.#channel = channel;
    this.#tabId = tabId;
    this.#telemetry = telemetry;
    this.#isStillMaster = isStillMaster;
  }

  start(role: TabRole, registry: ZoneRegistry): void {
    this.#end();
    this.#failTaken();
    this.#telemetry.event("multitab.bridge.started", { role, tabId: this.#tabId });
    this.#run = new AbortController();
    const { signal } = this.#run;
    const hear = ({ data }: MessageEvent<BridgeMessage>) => {
      if (data.kind !== "invoke") this.#hearMaster(data);
      else if (role === TabRole.Master) void this.#serve(registry, data, signal);
    };
    this.#channel.addEventListener("message", hear, { signal });
    if (role === TabRole.Master) this.#takeOver(registry);
    else this.#askAgain();
  }

  stop(): void {
    this.#end();
    this.#fail([...this.#pending.keys()]);
  }

  /** Asks the master to call a method of a zone. */
  invoke(zone: string, method: string, args: unknown[]): Promise<unknown> {
    const name = `multitab.invoke.${zone}.${method}`;
    return this.#telemetry.run(name, async ({ context: trace }) => {
      if (!this.#run) throw stopped();
      const requestId = `${this.#tabId}:${++this.#lastRequest}`;
      const message: InvokeMessage = { kind: "invoke", requestId, zone, method, args, trace };
      // Fails for what can't be copied, like functions.
      this.#post(message);
      return new Promise((resolve, reject) => {
        const giveUp = () => {
          const reason = "multitab: invoke timeout (master gone?)";
          this.#take(requestId)?.reject(new UlmeraError(StatusCode.DeadlineExceeded, reason));
        };
        const timer = setTimeout(giveUp, PATIENCE_MS);
        this.#pending.set(requestId, { message, isTaken: false, resolve, reject, timer });
      });
    });
  }

  #takeOver(registry: ZoneRegistry): void {
    this.#post({ kind: "ready" });
    for (const [requestId, { message, resolve }] of [...this.#pending]) {
      this.#take(requestId);
      resolve(this.#execute(registry, message));
    }
  }

  /** Does what another tab asked for, and answers it. */
  async #serve(registry: ZoneRegistry, message: InvokeMessage, signal: AbortSignal) {
    const { requestId } = message;
    // What lay before a tab that hung has been asked of the next master too.
    const isStillMaster = await this.#isStillMaster();
    if (!isStillMaster || signal.aborted || this.#served.has(requestId)) return;
    this.#served.add(requestId);
    this.#post({ kind: "taken", requestId });
    try {
      const value = await this.#execute(registry, message);
      this.#post({ kind: "result", requestId, ok: true, value });
    } catch (error) {
      this.#post({ kind: "result", requestId, ok: false, value: serializeError(error) });
    }
  }

  #execute(registry: ZoneRegistry, { zone, method, args, trace }: InvokeMessage) {
    const work = async (): Promise<unknown> => {
      const target: object = (Object.hasOwn(registry, zone) && registry[zone]) || {};
      const verb = (target as Record<string, unknown>)[method];
      if (typeof verb !== "function") throw new Error(`multitab: unknown verb ${zone}.${method}`);
      return verb.apply(target, args);
    };
    const name = `multitab.execute.${zone}.${method}`;
    return this.#telemetry.run(name, work, sanitizeTraceCarrier(trace));
  }

  /** Answers to other tabs pass by here too. */
  #hearMaster(message: Exclude<BridgeMessage, InvokeMessage>): void {
    if (message.kind === "ready") {
      this.#failTaken();
      this.#askAgain();
    } else if (message.kind === "taken") {
      const call = this.#pending.get(message.requestId);
      if (call) call.isTaken = true;
    } else if (message.ok) this.#take(message.requestId)?.resolve(message.value);
    else this.#take(message.requestId)?.reject(deserializeError(message.value));
  }

  #askAgain(): void {
    for (const { message, isTaken } of this.#pending.values()) if (!isTaken) this.#post(message);
  }

  #end(): void {
    if (!this.#run) return;
    this.#telemetry.event("multitab.bridge.stopped", { pending: this.#pending.size });
    this.#run.abort();
    this.#run = null;
  }

  /** What the last master had begun: nobody knows how it ended. */
  #failTaken(): void {
    const taken = [...this.#pending].filter(([, { isTaken }]) => isTaken);
    this.#fail(taken.map(([requestId]) => requestId));
  }

  #fail(requestIds: readonly string[]): void {
    for (const requestId of requestIds) this.#take(requestId)?.reject(stopped());
  }

  #take(requestId: string): PendingCall | undefined {
    const call = this.#pending.get(requestId);
    this.#pending.delete(requestId);
    clearTimeout(call?.timer);
    return call;
  }

  #post(message: BridgeMessage): void {
    // Work may end when the page has: then the channel is closed, and whoever asked knows.
    if (this.#run) this.#channel.postMessage(message);
  }
}

const stopped = () => new UlmeraError(StatusCode.Cancelled, "multitab: bridge stopped");
