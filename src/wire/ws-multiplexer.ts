/*
 * Carries many calls over one socket by tagging frames with a stream id. Outgoing frames of the
 * streams come in through shared hooks and are sent, or kept in order until the socket opens;
 * incoming ones are decoded and routed to their stream by id. A line watch, started at the
 * opening, asks the service questions as ordinary calls and can declare the line dead. Whatever
 * ends the connection runs through one place that fails the remaining calls and fixes the error
 * that later calls get.
 */
import type { MessageInitShape } from "@bufbuild/protobuf";
import { type FrameSchema, Kind, type Status } from "@proto/wsproto/transport/v1/transport_pb";
import {
  DEFAULT_INITIAL_WINDOW,
  decodeFrame,
  encodeFrame,
  TIMEOUT_HEADER,
  WSRPC_SUBPROTOCOL,
} from "./frames";
import { LineWatch, ServiceHabits } from "./line-watch";
import type { CallOptions } from "./rpc-call";
import { StatusCode, WsStatusError } from "./status-error";
import { closeSocket, type WireSocket } from "./wire-socket";
import { NOOP_STREAM_HOOKS, type StreamHooks, type StreamLimits, WsStream } from "./ws-stream";

const DEFAULT_MAX_SEND_BUFFER = 16_777_216;
/** Bytes of frames that may wait for the socket to open. */
const PRECONNECT_BUFFER_LIMIT = 4_194_304;

/** Zero or less means the default. */
export type MultiplexerOptions = Partial<StreamLimits> & {
  /** The longest message taken from the socket; no limit by default. */
  maxFrameBytes?: number;
  /** What earlier connections found out about the service. */
  service?: ServiceHabits;
};

/** No service has it, and most say so at once, to anybody. */
const UNKNOWN_METHOD = "/";

const connectionLost = () => new WsStatusError(StatusCode.Unavailable, "connection lost");

/**
 * All calls over one socket: connecting (frames wait) → open → closed (from this side) or dead (the
 * socket dropped). The last two are final, and a new connection is a new multiplexer.
 */
export class WsMultiplexer {
  onOpen: (() => void) | null = null;
  /** Called when the socket drops, not when this side ends the connection. */
  onDisconnect: (() => void) | null = null;

  readonly #socket: WireSocket;
  readonly #limits: StreamLimits;
  readonly #maxFrameBytes: number;
  readonly #service: ServiceHabits;
  readonly #streams = new Map<number, WsStream>();
  /**
   * The way from a stream back to the socket; streams don't touch the socket themselves.
   */
  readonly #hooks: StreamHooks = {
    sendMsg: (streamId, payload) => this.#write({ streamId, kind: Kind.MSG, payload }),
    halfClose: (streamId) => this.#write({ streamId, kind: Kind.HALF_CLOSE }),
    reset: (streamId) => this.#write({ streamId, kind: Kind.RST }),
    windowUpdate: (streamId, window) => this.#write({ streamId, kind: Kind.WINDOW_UPDATE, window }),
  };
  #state: "connecting" | "open" | "closed" | "dead" = "connecting";
  /** What calls get after the end. */
  #endError = connectionLost();
  /**
   * Goes up by 2, so calls get 1, 3, 5 and so on, and an id isn't used twice on a connection.
   */
  #nextId = 1;
  #waitingFrames: Uint8Array<ArrayBuffer>[] = [];
  #waitingBytes = 0;
  #watch: LineWatch | undefined;

  constructor(socket: WireSocket, options: MultiplexerOptions = {}) {
    this.#socket = socket;
    this.#limits = {
      initialWindow: aboveZero(options.initialWindow) ?? DEFAULT_INITIAL_WINDOW,
      maxSendBuffer: aboveZero(options.maxSendBuffer) ?? DEFAULT_MAX_SEND_BUFFER,
    };
    this.#maxFrameBytes = aboveZero(options.maxFrameBytes) ?? Number.POSITIVE_INFINITY;
    this.#service = options.service ?? new ServiceHabits();
    // Browsers deliver Blobs by default, which `messageBytes` would discard.
    socket.binaryType = "arraybuffer";
    socket.onopen = () => this.#opened();
    socket.onmessage = (event: { data: unknown }) => this.#received(event.data);
    socket.onclose = () => this.#dropped();
    // Error and close may both fire for one drop; the first ends the connection and the second
    // finds it ended.
    socket.onerror = () => this.#dropped();
    // A socket that is open already fires no open event any more.
    if (socket.readyState === 1) this.#opened();
  }

  /** This side ended the connection, by `close` or because it could not go on. */
  get isClosed(): boolean {
    return this.#state === "closed";
  }

  /** Opens a call. On a connection that has ended the stream has failed already. */
  openStream(method: string, options: CallOptions = {}): WsStream {
    // Taken before the check, so that calls on an ended connection have ids of their own as well.
    const id = this.#nextId;
    this.#nextId += 2;
    if (this.#isEnded) {
      // With hooks that do nothing, and outside the map: this stream can't write to the ended
      // connection.
      const stream = new WsStream(id, NOOP_STREAM_HOOKS, this.#limits);
      stream.endError(this.#endError);
      return stream;
    }
    const stream = new WsStream(id, this.#hooks, this.#limits);
    this.#streams.set(id, stream);
    stream.onClose(() => this.#streams.delete(id));

    // A copy, so that the timeout header isn't written into the caller's object.
    const headers = { ...options.headers };
    const timeoutMs = aboveZero(options.timeoutMs);
    if (timeoutMs) headers[TIMEOUT_HEADER] = String(timeoutMs);
    this.#watch?.sent();
    this.#write({ streamId: id, kind: Kind.OPEN, method, headers });
    // Runs from now on even if the socket is still connecting, so the wait for the connection
    // counts against the deadline. This and the signal come after OPEN, since an abort may send
    // RST at once.
    if (timeoutMs) abortAfter(stream, timeoutMs);
    if (options.signal) abortWith(stream, options.signal);
    return stream;
  }

  /** The user is back: a line that died meanwhile should be noticed now. */
  look(): void {
    this.#watch?.look();
  }

  close(): void {
    if (this.#isEnded) return;
    this.#close(new WsStatusError(StatusCode.Cancelled, "transport closed"), 1000, "");
  }

  get #isEnded(): boolean {
    return this.#state === "closed" || this.#state === "dead";
  }

  #opened(): void {
    // Ignores an open event after the end, or after the constructor found the socket open.
    if (this.#state !== "connecting") return;
    const { protocol } = this.#socket;
    // An empty string means that the server chose none, and is refused; only a socket without the
    // member is let through.
    if (protocol !== undefined && protocol !== WSRPC_SUBPROTOCOL) {
      const problem = `server did not negotiate subprotocol "${WSRPC_SUBPROTOCOL}" (got "${protocol}")`;
      this.#close(
        new WsStatusError(StatusCode.Unavailable, problem),
        1002,
        "subprotocol not negotiated",
      );
      return;
    }
    // Before the flush and the watch: a question written while still connecting would join the
    // waiting frames and not be sent.
    this.#state = "open";
    for (const frame of this.#waitingFrames.splice(0)) this.#socket.send(frame);
    this.#watch = new LineWatch(
      {
        ask: (onAnswer) => {
          // Goes the way of any call, with an id and an entry in the map. Any end sent by the
          // server is an answer, an error too.
          const question = this.openStream(UNKNOWN_METHOD);
          question.closeSend();
          // Its end with the line is no answer.
          question.onClose(() => this.#isEnded || onAnswer());
        },
        giveUp: () => {
          // Ends the connection first, so that the drop is reported without waiting for a close
          // event, which may take long on a dead line. When that event comes, it is ignored.
          this.#dropped();
          closeSocket(this.#socket, 1000, "");
        },
      },
      this.#service,
    );
    this.onOpen?.();
  }

  #write(frame: MessageInitShape<typeof FrameSchema>): void {
    const bytes = encodeFrame(frame);
    if (this.#state === "open") {
      this.#socket.send(bytes);
      return;
    }
    // Counts whole encoded frames, not just payloads. A total of exactly 4,194,304 still waits;
    // one byte more closes the connection for all calls.
    this.#waitingBytes += bytes.length;
    if (this.#waitingBytes <= PRECONNECT_BUFFER_LIMIT) {
      this.#waitingFrames.push(bytes);
      return;
    }
    const error = new WsStatusError(StatusCode.Unavailable, "send buffer overflow before connect");
    this.#close(error, 1011, "send buffer overflow");
  }

  #received(data: unknown): void {
    const bytes = messageBytes(data);
    // Text messages and whatever arrives after the end are ignored.
    if (!bytes || this.#isEnded) return;
    // Before the size check and the decoding, as any binary message shows that the line is alive.
    this.#watch?.heard();
    if (bytes.length > this.#maxFrameBytes) {
      const error = new WsStatusError(
        StatusCode.ResourceExhausted,
        "inbound frame exceeds maxFrameBytes",
      );
      this.#close(error, 1009, "message too big");
      // Only the calls that were open are to blame; later ones may be repeated.
      this.#endError = connectionLost();
      return;
    }
    const frame = decodeFrame(bytes);
    const stream = frame && this.#streams.get(frame.streamId);
    // The call may have ended on this side while the frame was on its way.
    if (!stream) return;
    switch (frame.kind) {
      case Kind.HEADER:
        stream.setLeadingHeaders(frame.headers);
        break;
      case Kind.WINDOW_UPDATE:
        stream.creditSend(frame.window);
        break;
      case Kind.MSG:
        // Looks at what is queued without the new message, so a single one may exceed the window.
        // Only this call is aborted, and the others go on.
        if (stream.queuedBytes > this.#limits.initialWindow) {
          stream.abort(new WsStatusError(StatusCode.ResourceExhausted, "receive buffer overflow"));
        } else {
          stream.pushMsg(frame.payload);
        }
        break;
      case Kind.END: {
        const error = statusToError(frame.status);
        if (error) stream.endError(error, frame.headers);
        else stream.endOk(frame.headers);
        break;
      }
      case Kind.RST:
        // A reset is an error even without a status or with code 0; then it counts as cancelled,
        // and an empty message is replaced too.
        stream.endError(
          statusToError(frame.status) ??
            new WsStatusError(StatusCode.Cancelled, frame.status?.message || "stream reset"),
          frame.headers,
        );
        break;
    }
  }

  #dropped(): void {
    if (this.#isEnded) return;
    // Before the listener is told, so that it finds all calls failed and the state final.
    this.#end("dead", connectionLost());
    this.onDisconnect?.();
  }

  #close(error: WsStatusError, code: number, reason: string): void {
    // First, so that the close event that follows finds the connection ended and isn't reported as
    // a drop.
    this.#end("closed", error);
    closeSocket(this.#socket, code, reason);
  }

  #end(state: "closed" | "dead", error: WsStatusError): void {
    // Set before the streams fail: their listeners may open new calls, which must fail at once
    // instead of joining the map that is being walked, and a question's listener must not take
    // this end for an answer.
    this.#state = state;
    this.#endError = error;
    this.#waitingFrames = [];
    this.#watch?.stop();
    for (const stream of this.#streams.values()) stream.endError(error);
  }
}

/**
 * Turns undefined, 0, negative numbers and NaN alike into undefined, so that `??` picks the
 * default.
 */
const aboveZero = (value: number | undefined) => (value && value > 0 ? value : undefined);

/**
 * Wraps the bytes without copying them. A view may cover only part of its buffer, so offset and
 * length are kept. Null for strings and Blobs.
 */
function messageBytes(data: unknown): Uint8Array | null {
  if (data instanceof ArrayBuffer) return new Uint8Array(data);
  if (!ArrayBuffer.isView(data)) return null;
  return new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
}

/**
 * Null means success: a missing status or code 0, whatever its message says.
 */
const statusToError = (status: Status | undefined) =>
  status?.code ? new WsStatusError(status.code, status.message, status.details) : null;

function abortAfter(stream: WsStream, timeoutMs: number): void {
  const abort = () =>
    stream.abort(new WsStatusError(StatusCode.DeadlineExceeded, "deadline exceeded"));
  const timer = setTimeout(abort, timeoutMs);
  // Without this, the timer of a finished call would stay until its deadline.
  stream.onClose(() => clearTimeout(timer));
}

function abortWith(stream: WsStream, signal: AbortSignal): void {
  const abort = () => {
    const reason: unknown = signal.reason;
    const message = reason instanceof Error ? reason.message : "request aborted";
    stream.abort(new WsStatusError(StatusCode.Cancelled, message));
  };
  // A signal that was aborted earlier fires no event any more.
  if (signal.aborted) {
    abort();
    return;
  }
  signal.addEventListener("abort", abort);
  // A signal may outlive many calls; it would otherwise hold on to each finished stream.
  stream.onClose(() => signal.removeEventListener("abort", abort));
}
