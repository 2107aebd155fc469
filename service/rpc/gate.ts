import type { SyncRequest } from "@proto/ulmera/v1/events/service_pb";
import type { Caller } from "../core/methods";

export type Answer = Uint8Array | Promise<Uint8Array>;

export type Connection = {
  terminate(): void;
  once(event: "close", listener: () => void): unknown;
};

/**
 * Stands between the connections and the service. Only tests put one there, to see what is called
 * and to have things go wrong.
 */
export type Gate = {
  /** Whether a new connection is taken. */
  admits(): boolean;
  /** Hears of each connection, and then of everybody who calls on it. */
  connected(socket: Connection, caller?: Caller): void;
  /** Answers a call, as a rule by running it. */
  answer(method: string, caller: Caller | null, request: Uint8Array, run: () => Answer): Answer;
  /** What a `Sync` call gets in place of the request that came. */
  change(request: SyncRequest, caller: Caller): SyncRequest;
};
