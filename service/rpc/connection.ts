import { type Frame, Kind } from "@proto/wsproto/transport/v1/transport_pb";
import type { WebSocket } from "ws";
import { decodeFrame, encodeFrame, TIMEOUT_HEADER } from "@/wire/frames";
import { StatusCode } from "@/wire/status-error";
import type { Who } from "../core/turns";
import { CallLine } from "./call-line";
import { callerOf, type OpenCall, openCall, type RpcService } from "./calls";

/** What one person has asked for and waits, before the line isn't listened to for a while. */
const MOST_WAITING = 200;

/** `who` is served for it. */
type OpenedCall = { call: OpenCall; line: CallLine; who: Who };

/** One client's socket with its calls. */
export class Connection {
  readonly #socket: WebSocket;
  readonly #service: RpcService;
  readonly #origin: string;
  readonly #calls = new Map<number, OpenedCall>();
  readonly #usedIds = new Set<number>();
  #isPaused = false;

  /** `origin`: the service's address as the client reached it. */
  constructor(socket: WebSocket, service: RpcService, origin: string) {
    this.#socket = socket;
    this.#service = service;
    this.#origin = origin;
    service.gate?.connected(socket);
    socket.on("message", (data: Buffer, isBinary) => {
      const frame = isBinary ? decodeFrame(data) : null;
      if (frame) this.#receive(frame);
    });
    socket.on("close", () => {
      for (const { line } of [...this.#calls.values()]) line.forget();
    });
    socket.on("error", () => {}); // The socket closes itself.
  }

  #receive(frame: Frame): void {
    if (frame.kind === Kind.OPEN) {
      this.#open(frame);
      return;
    }
    const open = this.#calls.get(frame.streamId);
    if (!open) return;
    if (frame.kind === Kind.RST) open.line.forget();
    else this.#inTurn(open, frame);
  }

  /** What a call is told, in the order in which it came and as soon as its caller is served. */
  #inTurn(open: OpenedCall, { streamId, kind, payload, window }: Frame): void {
    const { turns } = this.#service.methods;
    const { call, who } = open;
    turns.take(who, () => {
      if (this.#calls.get(streamId) !== open) return;
      if (kind === Kind.MSG) call.message(payload);
      else if (kind === Kind.HALF_CLOSE) call.halfClose();
      else if (kind === Kind.WINDOW_UPDATE) call.grant(window);
    });
    if (this.#isPaused || turns.waiting(who) < MOST_WAITING) return;
    this.#isPaused = true;
    this.#socket.pause();
    turns.take(who, () => {
      this.#isPaused = false;
      this.#socket.resume();
    });
  }

  #open(frame: Frame): void {
    const { streamId, headers } = frame;
    if (streamId % 2 === 0 || this.#usedIds.has(streamId)) return;
    this.#usedIds.add(streamId);
    const line = new CallLine((answer) => this.#socket.send(encodeFrame({ ...answer, streamId })));
    try {
      const caller = callerOf(this.#service.tokens, headers);
      if (caller) this.#service.gate?.connected(this.#socket, caller);
      const call = openCall(this.#service, frame, caller, this.#origin, line);
      this.#calls.set(streamId, { call, line, who: caller?.userId ?? this });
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
