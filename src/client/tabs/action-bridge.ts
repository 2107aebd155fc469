import type { OperationTelemetry } from "@/telemetry/operations";
import { sanitizeTraceCarrier, type TraceCarrier } from "@/telemetry/trace-carrier";
import { TabRole } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { deserializeError, type SerializedError, serializeError } from "./copied-errors";

const PATIENCE_MS = 30_000;
/** A call that lay so long tells that this tab hung, and that another one may be master now. */
const STALE_AFTER_MS = 4000;
/** By then a tab that is no longer master has heard of it. */
const ROLE_NEWS_MS = 500;

/** By name: what other tabs may ask the master to do. */
export type ZoneRegistry = Readonly<Record<string, object>>;

type InvokeMessage = {
  kind: "invoke";
  requestId: string;
  zone: string;
  method: string;
  args: unknown[];
  trace: TraceCarrier;
  /** Epoch milliseconds. */
  askedAt: number;
};
type ResultMessage = { kind: "result"; requestId: string } & (
  | { ok: true; value: unknown }
  | { ok: false; value: SerializedError }
);

type PendingCall = {
  resolve(value: unknown): void;
  reject(error: unknown): void;
  timer: ReturnType<typeof setTimeout>;
};

/**
 * Carries calls of zones from the other tabs to the master, and what comes of them back.
 *
 * stopped → master: executes what others ask for
 * stopped → slave: its own calls find the master
 * any → stopped: `stop`, and every call that still waits fails
 */
export class ActionBridge {
  readonly #channel: BroadcastChannel;
  readonly #tabId: string;
  readonly #telemetry: OperationTelemetry;
  readonly #pending = new Map<string, PendingCall>();
  #lastRequest = 0;
  #run: AbortController | null = null;

  constructor(channel: BroadcastChannel, tabId: string, telemetry: OperationTelemetry) {
    this.#channel = channel;
    this.#tabId = tabId;
    this.#telemetry = telemetry;
  }

  start(role: TabRole, registry: ZoneRegistry): void {
    this.stop();
    this.#telemetry.event("multitab.bridge.started", { role, tabId: this.#tabId });
    this.#run = new AbortController();
    const { signal } = this.#run;
    const hear = async ({ data }: MessageEvent<InvokeMessage | ResultMessage>) => {
      if (data.kind === "result") return this.#settle(data);
      if (role !== TabRole.Master) return;
      if (Date.now() - data.askedAt > STALE_AFTER_MS) {
        await new Promise((resolve) => setTimeout(resolve, ROLE_NEWS_MS));
      }
      if (!signal.aborted) await this.execute(registry, data);
    };
    this.#channel.addEventListener("message", hear, { signal });
  }

  stop(): void {
    if (!this.#run) return;
    this.#telemetry.event("multitab.bridge.stopped", { pending: this.#pending.size });
    this.#run.abort();
    this.#run = null;
    for (const requestId of [...this.#pending.keys()]) this.#take(requestId)?.reject(stopped());
  }

  /** Asks the master to call a method of a zone. */
  invoke(zone: string, method: string, args: unknown[]): Promise<unknown> {
    return this.#telemetry.run(`multitab.invoke.${zone}.${method}`, async ({ context: trace }) => {
      if (!this.#run) throw stopped();
      const requestId = `${this.#tabId}:${++this.#lastRequest}`;
      const call = { zone, method, args, trace, askedAt: Date.now() };
      const message: InvokeMessage = { kind: "invoke", requestId, ...call };
      // Fails for what can't be copied, like functions.
      this.#channel.postMessage(message);
      return new Promise((resolve, reject) => {
        const giveUp = () => {
          const reason = "multitab: invoke timeout (master gone?)";
          this.#take(requestId)?.reject(new UlmeraError(StatusCode.DeadlineExceeded, reason));
        };
        this.#pending.set(requestId, { resolve, reject, timer: setTimeout(giveUp, PATIENCE_MS) });
      });
    });
  }

  /** Does what another tab asked for, and answers it. */
  async execute(registry: ZoneRegistry, message: InvokeMessage): Promise<void> {
    const { requestId, zone, method, args } = message;
    const answer = (result: Pick<ResultMessage, "ok" | "value">) =>
      this.#channel.postMessage({ kind: "result", requestId, ...result });
    const work = async () => {
      const target = (Object.hasOwn(registry, zone) ? registry[zone] : {}) as Record<
        string,
        unknown
      >;
      const verb = target[method];
      if (typeof verb !== "function") throw new Error(`multitab: unknown verb ${zone}.${method}`);
      answer({ ok: true, value: await verb.apply(target, args) });
    };
    const name = `multitab.execute.${zone}.${method}`;
    try {
      await this.#telemetry.run(name, work, sanitizeTraceCarrier(message.trace));
    } catch (error) {
      answer({ ok: false, value: serializeError(error) });
    }
  }

  /** Results of other tabs' calls pass by here too. */
  #settle({ requestId, ok, value }: ResultMessage): void {
    const call = this.#take(requestId);
    if (ok) call?.resolve(value);
    else call?.reject(deserializeError(value));
  }

  #take(requestId: string): PendingCall | undefined {
    const call = this.#pending.get(requestId);
    this.#pending.delete(requestId);
    clearTimeout(call?.timer);
    return call;
  }
}

const stopped = () => new UlmeraError(StatusCode.Cancelled, "multitab: bridge stopped");
