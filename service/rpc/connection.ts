import type { MessageInitShape } from "@bufbuild/protobuf";
import { type Frame, type FrameSchema, Kind } from "@proto/wsproto/transport/v1/transport_pb";
import type { WebSocket } from "ws";
import { encodeFrame, TIMEOUT_HEADER } from "@/wire/frames";
import { StatusCode } from "@/wire/status-error";
import { tooOften } from "../core/refusals";
import type { Who } from "../core/turns";
import { CallLine } from "./call-line";
import { callerOf, type OpenCall, openCall, type RpcService } from "./calls";
import { receivedFrame } from "./received-frame";

/** Calls that may be open at once on one connection. A page has some dozens. */
const MOST_CALLS = 5000;
/** Requests whose answers take longer than a turn; the next ones wait until one of them has its answer. */
const MOST_SLOW = 100;
/** What has come and waits to be served, before nothing more is read. */
const MOST_WAITING = 200;
/** Bytes that may wait, to be served or to be sent, before nothing more is read. */
const MOST_BYTES = 4 * 1024 * 1024;

type OpenedCall = { call: OpenCall; line: CallLine };

/**
 * One client's socket with its calls. However much the client asks for, and however little it reads of
 * the answers, only so much of it piles up here:
 *
 * listening → deaf: much waits, to be served or to be sent
 * deaf → listening: it became less
 */
export class Connection {
  readonly #socket: WebSocket;
  readonly #service: RpcService;
  readonly #origin: string;
  readonly #calls = new Map<number, OpenedCall>();
  /** Their ids only rise. */
  #lastId = 0;
  /** What came and waits for its turn. */
  #frames: Frame[] = [];
  #waitingBytes = 0;
  #slowRequests = 0;
  /** In whose turn the frames are served: whoever called last. */
  #who: Who = this;
  #isInTurn = false;
  #isDeaf = false;
  #isOver = false;

  /** `origin`: the service's address as the client reached it. */
  constructor(socket: WebSocket, service: RpcService, origin: string) {
    this.#socket = socket;
    this.#service = service;
    this.#origin = origin;
    service.gate?.connected(socket);
    socket.on("message", (data: Buffer, isBinary) => {
      const frame = isBinary ? receivedFrame(data) : null;
      if (frame) this.#receive(frame);
    });
    socket.on("close", () => {
      this.#isOver = true;
      this.#frames = [];
      for (const { line } of [...this.#calls.values()]) line.forget();
    });
    socket.on("error", () => {}); // The socket closes itself.
  }

  #receive(frame: Frame): void {
    // A call that is given up doesn't wait for its turn.
    const givenUp = frame.kind === Kind.RST && this.#calls.get(frame.streamId);
    if (givenUp) {
      givenUp.line.forget();
      return;
    }
    this.#frames.push(frame);
    this.#waitingBytes += frame.payload.length;
    this.#goOn();
  }

  /** Serves what waits, in the order in which it came, and listens for more unless that is much. */
  #goOn(): void {
    if (this.#isOver) return;
    if (!this.#isInTurn && !this.#isHeldUp) this.#serveNext();
    const isMuch = this.#frames.length >= MOST_WAITING || this.#waitingBytes >= MOST_BYTES;
    const isDeaf = isMuch || this.#isHeldUp;
    if (isDeaf === this.#isDeaf) return;
    this.#isDeaf = isDeaf;
    if (isDeaf) this.#socket.pause();
    else {
      this.#socket.resume();
      for (const { call } of this.#calls.values()) call.grant(0);
    }
  }

  /** Further answers would only pile up. */
  get #isHeldUp(): boolean {
    return this.#isFull || this.#slowRequests >= MOST_SLOW;
  }

  get #isFull(): boolean {
    return this.#socket.bufferedAmount >= MOST_BYTES;
  }

  #serveNext(): void {
    const frame = this.#frames.shift();
    if (!frame) return;
    this.#waitingBytes -= frame.payload.length;
    this.#isInTurn = true;
    this.#service.methods.turns.take(this.#who, () => {
      this.#isInTurn = false;
      if (!this.#isOver) this.#serve(frame);
      this.#goOn();
    });
  }

  #serve(frame: Frame): void {
    const { streamId, kind, payload, window } = frame;
    if (kind === Kind.OPEN) {
      this.#open(frame);
      return;
    }
    const { call, line } = this.#calls.get(streamId) ?? {};
    if (kind === Kind.MSG) {
      const answered = call?.message(payload);
      if (answered) this.#waitFor(answered);
    } else if (kind === Kind.HALF_CLOSE) call?.halfClose();
    else if (kind === Kind.WINDOW_UPDATE) call?.grant(window);
    else if (kind === Kind.RST) line?.forget();
  }

  /** Also for the answer to a call that was given up: the work goes on. */
  #waitFor(answered: Promise<void>): void {
    this.#slowRequests++;
    void answered.finally(() => {
      this.#slowRequests--;
      this.#goOn();
    });
  }

  #send(frame: MessageInitShape<typeof FrameSchema>): void {
    this.#socket.send(encodeFrame(frame), this.#onSent);
    if (this.#isFull) this.#goOn();
  }

  readonly #onSent = () => {
    if (this.#isDeaf) this.#goOn();
  };

  #open(frame: Frame): void {
    const { streamId, headers } = frame;
    if (streamId % 2 === 0 || streamId <= this.#lastId) return;
    this.#lastId = streamId;
    const line = new CallLine(
      (answer) => this.#send({ ...answer, streamId }),
      () => this.#isFull,
    );
    try {
      if (this.#calls.size >= MOST_CALLS) throw tooOften(1);
      const caller = callerOf(this.#service.tokens, headers);
      if (caller) {
        this.#who = caller.userId;
        this.#service.gate?.connected(this.#socket, caller);
      }
      const call = openCall(this.#service, frame, caller, this.#origin, line);
      this.#calls.set(streamId, { call, line });
      line.onEnd(() => this.#calls.delete(streamId));
      endAfter(line, Number(headers[TIMEOUT_HEADER]));
    } catch (error) {
      line.fail(error);
    }
  }
}

/** A longer time would overflow the timer and end at once. */
const LONGEST_MS = 2 ** 31 - 1;

function endAfter(line: CallLine, timeoutMs: number): void {
  if (!(timeoutMs > 0)) return;
  const status = { code: StatusCode.DeadlineExceeded, message: "deadline exceeded" };
  const timer = setTimeout(() => line.end(status), Math.min(timeoutMs, LONGEST_MS));
  line.onEnd(() => clearTimeout(timer));
}
