import { create, type DescMethod, fromBinary, type Message, toBinary } from "@bufbuild/protobuf";
import { doublingDelay } from "@/lib/back-off";
import { methodPath } from "./frames";
import { ServiceHabits } from "./line-watch";
import { canUnpack, PACKING, PACKING_HEADER, unpacked } from "./packing";
import {
  type CallOptions,
  chainInterceptors,
  type HeaderMap,
  type Interceptor,
  type RpcCall,
  type RpcResult,
  type RpcStep,
  type StreamCall,
  type StreamResult,
  type UnaryCall,
  type UnaryResult,
} from "./rpc-call";
import { createWebSocket, type SocketFactory } from "./wire-socket";
import { type MultiplexerOptions, WsMultiplexer } from "./ws-multiplexer";
import type { WsStream } from "./ws-stream";

export type WsTransportOptions = MultiplexerOptions & {
  /** The first one is the outermost. */
  interceptors?: readonly Interceptor[];
  /** Makes the socket of each connection; needed where `WebSocket` is no global. */
  createSocket?: SocketFactory;
  /** Connects again after the socket dropped. */
  reconnect?: boolean;
  backoff?: { initialMs: number; maxMs: number };
};

/** A request may leave out fields that are empty. */
const messageOf = (method: DescMethod, request: object): Message =>
  create(method.input, request as Record<string, unknown>);

/** Turns calls into streams of the current connection and replaces that connection when it is gone. */
export class WsTransport {
  readonly #url: string;
  readonly #options: WsTransportOptions;
  readonly #backoff: { initialMs: number; maxMs: number };
  readonly #run: RpcStep;
  readonly #service = new ServiceHabits();
  /** Calls of one request that wait for their answer. */
  readonly #unanswered = new Set<Promise<unknown>>();
  #multiplexer: WsMultiplexer;
  #redials = 0;
  #redialTimer: ReturnType<typeof setTimeout> | undefined;
  #isClosed = false;

  constructor(url: string, options: WsTransportOptions = {}) {
    this.#url = url;
    this.#options = options;
    this.#backoff = options.backoff ?? { initialMs: 100, maxMs: 30_000 };
    this.#run = chainInterceptors(options.interceptors ?? [], (call) =>
      call.stream ? this.#openCall(call) : this.#callOnce(call),
    );
    this.#multiplexer = this.#connect();
  }

  /** One request, one response. */
  async unary(
    method: DescMethod,
    request: object,
    { headers, signal, timeoutMs }: CallOptions = {},
  ): Promise<UnaryResult> {
    const message = messageOf(method, request);
    const header = { ...headers };
    const call: RpcCall = { stream: false, method, header, message, signal, timeoutMs };
    const answer = this.#run(call);
    this.#unanswered.add(answer);
    try {
      return (await answer) as UnaryResult;
    } finally {
      this.#unanswered.delete(answer);
    }
  }

  /** Resolves when no call of one request waits for its answer. False if none did. */
  async allAnswered(): Promise<boolean> {
    const isWaiting = this.#unanswered.size > 0;
    while (this.#unanswered.size > 0) await Promise.allSettled(this.#unanswered);
    return isWaiting;
  }

  /** Resolves as soon as the stream is open. */
  async stream(
    method: DescMethod,
    requests: AsyncIterable<object>,
    { headers, signal, timeoutMs }: CallOptions = {},
  ): Promise<StreamResult> {
    const header = { ...headers };
    const call: RpcCall = { stream: true, method, header, message: requests, signal, timeoutMs };
    return (await this.#run(call)) as StreamResult;
  }

  openStream(path: string, options?: CallOptions): WsStream {
    // A connection that ended itself, such as by too many calls while offline, reports no drop.
    if (this.#multiplexer.isClosed && !this.#isClosed) this.#multiplexer = this.#connect();
    return this.#multiplexer.openStream(path, options);
  }

  /** Replaces a connection that died without a word, sooner than it would be noticed. */
  look(): void {
    this.#multiplexer.look();
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#redialTimer);
    this.#multiplexer.close();
  }

  #connect(): WsMultiplexer {
    const createSocket = this.#options.createSocket ?? createWebSocket;
    const options = { ...this.#options, service: this.#service };
    const multiplexer = new WsMultiplexer(createSocket(this.#url), options);
    if (this.#options.reconnect) {
      multiplexer.onOpen = () => {
        this.#redials = 0;
      };
      multiplexer.onDisconnect = () => this.#scheduleRedial();
    }
    return multiplexer;
  }

  #scheduleRedial(): void {
    const { initialMs, maxMs } = this.#backoff;
    const longest = doublingDelay(this.#redials++, initialMs, maxMs);
    const delay = Math.floor(Math.random() * (longest + 1));
    this.#redialTimer = setTimeout(() => {
      this.#multiplexer = this.#connect();
    }, delay);
  }

  #openFor({ method, header, signal, timeoutMs }: RpcCall): WsStream {
    return this.openStream(methodPath(method), { headers: header, signal, timeoutMs });
  }

  async #callOnce(call: UnaryCall): Promise<RpcResult> {
    const { method } = call;
    const name = `${method.parent.typeName}.${method.name}`;
    const request = toBinary(method.input, call.message);
    const packing: HeaderMap = canUnpack ? { [PACKING_HEADER]: PACKING } : {};
    const stream = this.#openFor({ ...call, header: { ...packing, ...call.header } });
    try {
      stream.send(request);
      stream.closeSend();
      const payload = await stream.recv();
      if (!payload) throw new Error(`${name}: server closed stream without a response`);
      // The answer counts only once the server has ended the call without an error.
      if (await stream.recv()) {
        throw new Error(`${name}: server sent more than one response message`);
      }
      const header = await stream.responseLeadingHeaders();
      const isPacked = header[PACKING_HEADER] === PACKING;
      const message = fromBinary(method.output, isPacked ? await unpacked(payload) : payload);
      return { stream: false, method, header, message, trailer: await stream.responseHeaders() };
    } finally {
      stream.cancel();
    }
  }

  async #openCall(call: StreamCall): Promise<RpcResult> {
    const { method } = call;
    const stream = this.#openFor(call);
    const header: HeaderMap = {};
    const trailer: HeaderMap = {};
    void stream.responseLeadingHeaders().then((arrived) => Object.assign(header, arrived));
    const pump = new RequestPump(method, call.message, stream);
    void pump.run();

    async function* responses(): AsyncGenerator<Message> {
      try {
        for await (const payload of stream) yield fromBinary(method.output, payload);
      } finally {
        void pump.stop();
        Object.assign(trailer, await stream.responseHeaders());
      }
      if (pump.failure) throw pump.failure.error;
    }
    return { stream: true, method, header, message: responses(), trailer };
  }
}

/** Sends the requests of a streaming call while its responses are read. */
class RequestPump {
  /** What the sequence of requests threw, when that ended the call. */
  failure: { error: unknown } | null = null;
  readonly #method: DescMethod;
  readonly #requests: AsyncIterator<object>;
  readonly #stream: WsStream;

  constructor(method: DescMethod, requests: AsyncIterable<object>, stream: WsStream) {
    this.#method = method;
    this.#requests = requests[Symbol.asyncIterator]();
    this.#stream = stream;
  }

  async run(): Promise<void> {
    try {
      while (!this.#stream.isFinished) {
        const next = await this.#requests.next();
        if (next.done) break;
        this.#stream.send(toBinary(this.#method.input, messageOf(this.#method, next.value)));
      }
      this.#stream.closeSend();
    } catch (error) {
      if (this.#stream.isFinished) return;
      this.failure = { error };
      this.#stream.cancel();
    }
  }

  /** Nobody waits for this: a sequence that is asked for its next request may never answer. */
  async stop(): Promise<void> {
    try {
      await this.#requests.return?.();
    } catch {
      // The call is over; how its requests end no longer matters.
    }
  }
}
