import { AsyncQueue } from "./async-queue";
import { CreditedSender, CreditReturner } from "./flow-control";
import type { HeaderMap } from "./rpc-call";
import { StatusCode, WsStatusError } from "./status-error";

/** How a stream writes its frames. */
export type StreamHooks = {
  sendMsg(id: number, payload: Uint8Array): void;
  halfClose(id: number): void;
  reset(id: number): void;
  windowUpdate(id: number, bytes: number): void;
};

const ignore = () => {};

/** For streams that were never opened. */
export const NOOP_STREAM_HOOKS: StreamHooks = {
  sendMsg: ignore,
  halfClose: ignore,
  reset: ignore,
  windowUpdate: ignore,
};

export type StreamLimits = {
  /** Bytes that each side may send before it gets credit. */
  initialWindow: number;
  /** Bytes of messages that may wait for credit. */
  maxSendBuffer: number;
};

/**
 * One call on the connection: open → sending closed (messages still arrive) → finished.
 *
 * It finishes once: ended by the server, cancelled or aborted here, or with the connection. From
 * then on it writes nothing, but what had arrived can still be read.
 */
export class WsStream {
  readonly #hooks: StreamHooks;
  readonly #limits: StreamLimits;
  readonly #sender: CreditedSender;
  readonly #returner: CreditReturner;
  readonly #inbound = new AsyncQueue<Uint8Array>();
  readonly #closeCallbacks: (() => void)[] = [];
  #settleHeader: (header: HeaderMap) => void = ignore;
  #settleTrailer: (trailer: HeaderMap) => void = ignore;
  readonly #header = new Promise<HeaderMap>((resolve) => {
    this.#settleHeader = resolve;
  });
  readonly #trailer = new Promise<HeaderMap>((resolve) => {
    this.#settleTrailer = resolve;
  });
  #unreadBytes = 0;
  #sending: "open" | "closing" | "closed" = "open";
  #isFinished = false;

  constructor(
    readonly id: number,
    hooks: StreamHooks,
    limits: StreamLimits,
  ) {
    this.#hooks = hooks;
    this.#limits = limits;
    this.#sender = new CreditedSender(
      (payload) => hooks.sendMsg(id, payload),
      limits.initialWindow,
    );
    this.#returner = new CreditReturner(
      (bytes) => hooks.windowUpdate(id, bytes),
      limits.initialWindow,
    );
  }

  get isFinished(): boolean {
    return this.#isFinished;
  }

  /** Sends a message, or keeps it until there is credit. */
  send(payload: Uint8Array): void {
    if (this.#sending !== "open" || this.#isFinished) return;
    if (this.#sender.queuedBytes > this.#limits.maxSendBuffer) {
      this.abort(new WsStatusError(StatusCode.ResourceExhausted, "send buffer overflow"));
      return;
    }
    this.#sender.send(payload);
  }

  /** Tells the server that nothing follows, once all messages are out. */
  closeSend(): void {
    if (this.#sending === "open") this.#sending = "closing";
    this.#halfCloseWhenSent();
  }

  /** The next message; null at a clean end. Reading is what gives the server new credit. */
  async recv(): Promise<Uint8Array | null> {
    const next = await this.#inbound.pull();
    if (next.done) return null;
    this.#unreadBytes -= next.value.length;
    if (!this.#isFinished) this.#returner.read(next.value.length);
    return next.value;
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<Uint8Array> {
    try {
      for (let payload = await this.recv(); payload; payload = await this.recv()) yield payload;
    } finally {
      this.cancel();
    }
  }

  /** Ends the call; its reader sees a clean end. */
  cancel(): void {
    if (this.#finish({})) this.#hooks.reset(this.id);
  }

  /** Ends the call; its reader gets the error. */
  abort(error: WsStatusError): void {
    if (this.#finish({}, error)) this.#hooks.reset(this.id);
  }

  /** Calls back when the stream has finished, at once if it has already. */
  onClose(callback: () => void): void {
    if (this.#isFinished) callback();
    else this.#closeCallbacks.push(callback);
  }

  responseLeadingHeaders(): Promise<HeaderMap> {
    return this.#header;
  }

  responseHeaders(): Promise<HeaderMap> {
    return this.#trailer;
  }

  // What follows is the connection's: it hands on what arrives.

  /** Bytes that arrived and wait to be read. */
  get queuedBytes(): number {
    return this.#unreadBytes;
  }

  /** Only the first call counts. */
  setLeadingHeaders(header: HeaderMap): void {
    this.#settleHeader(header);
  }

  pushMsg(payload: Uint8Array): void {
    this.setLeadingHeaders({});
    this.#unreadBytes += payload.length;
    this.#inbound.push(payload);
  }

  creditSend(bytes: number): void {
    this.#sender.grant(bytes);
    this.#halfCloseWhenSent();
  }

  endOk(trailer: HeaderMap): void {
    this.#finish(trailer);
  }

  endError(error: WsStatusError, trailer: HeaderMap = {}): void {
    this.#finish(trailer, error);
  }

  #halfCloseWhenSent(): void {
    if (this.#sending !== "closing" || this.#isFinished || !this.#sender.isIdle) return;
    this.#sending = "closed";
    this.#hooks.halfClose(this.id);
  }

  /** False when the stream had finished before. */
  #finish(trailer: HeaderMap, error?: WsStatusError): boolean {
    if (this.#isFinished) return false;
    this.#isFinished = true;
    this.#sender.clear();
    this.setLeadingHeaders({});
    this.#settleTrailer(trailer);
    if (error) this.#inbound.fail(error);
    else this.#inbound.end();
    for (const callback of this.#closeCallbacks.splice(0)) callback();
    return true;
  }
}
