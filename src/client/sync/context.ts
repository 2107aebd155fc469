import type { SyncService } from "@proto/ulmera/v1/events/service_pb";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { ServiceClient } from "@/wire/rpc-clients";
import type { World } from "../world/world";
import type { SyncRequestInit } from "./request-queue";
import type { StreamBook } from "./stream-book";
import type { SyncHooks } from "./sync-hooks";

export type SyncClient = ServiceClient<typeof SyncService>;

/** What the parts of the engine share. */
export type SyncContext = {
  readonly world: World;
  readonly sync: SyncClient;
  readonly hooks: SyncHooks;
  readonly telemetry: OperationTelemetry;
  readonly book: StreamBook;
  /**
   * Asks the service over the open stream; false without one. Then nothing is lost: the next stream
   * asks for everything that is wanted.
   */
  send(kind: NonNullable<SyncRequestInit["kind"]>): boolean;
  /** What is the same as long as the stream is: null while there is none. */
  line(): object | null;
  /** Waits for an answer, and fails if the engine was stopped meanwhile: it is nobody's any more. */
  answerOf<Answer>(call: Promise<Answer>): Promise<Answer>;
  /**
   * Resolves when the events that have arrived are in the world, and none that come later; fails as
   * `answerOf` does. What the stream itself waits for must not wait for this.
   */
  caughtUp(): Promise<void>;
};
