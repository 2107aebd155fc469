import { setTimeout as wait } from "node:timers/promises";
import { type DescMethod, fromBinary, type MessageShape } from "@bufbuild/protobuf";
import type { SyncRequest } from "@proto/ulmera/v1/events/service_pb";
import { methodPath } from "@/wire/frames";
import { fromStreamKey } from "@/wire/ids";
import { StatusCode } from "@/wire/status-error";
import type { Caller } from "../core/methods";
import { Refusal } from "../core/refusals";
import { logOf } from "../sync/my-streams";
import type { Answer, Connection, Gate } from "./gate";

export type Failure = {
  /** How many calls fail. */
  times?: number;
  /** As `refuse` and its kin make it; else what a client sees while the service is away. */
  error?: Refusal;
  delayMs?: number;
  /** The call does its work before it fails, so that its repetition is tested. */
  afterEffect?: boolean;
};

/** Sees every call that comes over a connection, and has it fail, wait or get cut off. */
export class TestGate implements Gate {
  readonly #seen: { path: string; caller: Caller | null; request: Uint8Array }[] = [];
  readonly #failures = new Map<string, Failure[]>();
  readonly #holds = new Map<string, Promise<void>>();
  readonly #brokenCursors = new Set<string>();
  readonly #sockets = new Map<Connection, string | undefined>();
  refusesSockets = false;

  fail(method: DescMethod, { times = 1, ...failure }: Failure): void {
    const failures = this.#failures.get(methodPath(method)) ?? [];
    this.#failures.set(methodPath(method), [...failures, ...Array(times).fill(failure)]);
  }

  /** Answers how to let the calls go on. */
  hold(method: DescMethod): () => void {
    const path = methodPath(method);
    let release = () => {};
    const held = new Promise<void>((resolve) => {
      release = resolve;
    });
    this.#holds.set(path, held);
    return () => {
      if (this.#holds.get(path) === held) this.#holds.delete(path);
      release();
    };
  }

  calls<Method extends DescMethod>(method: Method) {
    return this.#seen
      .filter(({ path }) => path === methodPath(method))
      .map(({ caller, request }) => ({
        userId: caller?.userId,
        request: fromBinary(method.input, request) as MessageShape<Method["input"]>,
      }));
  }

  /** Cuts the connections of one person, or all. */
  dropSockets(userId?: string): void {
    for (const [socket, owner] of this.#sockets) {
      if (userId && owner !== userId) continue;
      socket.terminate();
      this.#sockets.delete(socket);
    }
  }

  /** The next subscription to this log comes with a cursor that leads nowhere. */
  breakCursor(log: string): void {
    this.#brokenCursors.add(log);
  }

  // What follows is the service's.

  admits(): boolean {
    return !this.refusesSockets;
  }

  connected(socket: Connection, caller?: Caller): void {
    // One that stayed here would keep its call in memory.
    if (!this.#sockets.has(socket)) socket.once("close", () => this.#sockets.delete(socket));
    this.#sockets.set(socket, caller?.userId);
  }

  answer(path: string, caller: Caller | null, request: Uint8Array, run: () => Answer): Answer {
    this.#seen.push({ path, caller, request });
    const answer = () => {
      const failure = this.#failures.get(path)?.shift();
      return failure ? failWith(failure, run) : run();
    };
    return this.#holds.get(path)?.then(answer) ?? answer();
  }

  change(request: SyncRequest, { userId }: Caller): SyncRequest {
    const { kind } = request;
    if (kind.case !== "subscribe" || this.#brokenCursors.size === 0) return request;
    const streams = kind.value.streams.map((subscription) => {
      const ref = fromStreamKey(subscription.stream);
      const isBroken = ref && this.#brokenCursors.delete(logOf(ref, userId));
      return isBroken ? { ...subscription, cursor: Uint8Array.of(0) } : subscription;
    });
    return { ...request, kind: { case: "subscribe", value: { ...kind.value, streams } } };
  }
}

const away = new Refusal(StatusCode.Unavailable, "made to fail by a test");

async function failWith(
  { error = away, delayMs = 0, afterEffect }: Failure,
  run: () => Answer,
): Promise<never> {
  if (afterEffect) await run();
  await wait(delayMs);
  throw error;
}
