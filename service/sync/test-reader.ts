import { create, fromBinary, type MessageInitShape } from "@bufbuild/protobuf";
import {
  type StreamSubscriptionSchema,
  SyncRequestSchema,
  type SyncResponse,
  SyncResponseSchema,
} from "@proto/ulmera/v1/events/service_pb";
import { fromStreamKey, type StreamRef, toStreamKey } from "@/wire/ids";
import type { TestService, TestUser } from "../testing";
import type { SyncHub } from "./hub";
import type { SyncStream } from "./sync-stream";

type Subscription = MessageInitShape<typeof StreamSubscriptionSchema>;
type Request = NonNullable<MessageInitShape<typeof SyncRequestSchema>["kind"]>;

/** One `Sync` call without a connection: what it gets is there as soon as it was sent. */
export class TestReader {
  /** Bytes that may be sent to this reader. */
  credit = Number.POSITIVE_INFINITY;
  responses: SyncResponse["kind"][] = [];
  /** What ended the call. */
  error: unknown;
  readonly #hub: SyncHub;
  readonly #stream: SyncStream;

  constructor(service: TestService, { id: userId, sessionId }: Pick<TestUser, "id" | "sessionId">) {
    this.#hub = service.engine.hub as SyncHub;
    const send = (message: Uint8Array) => {
      this.credit -= message.length;
      this.responses.push(fromBinary(SyncResponseSchema, message).kind);
    };
    const fail = (error: unknown) => {
      this.error = error;
      this.close();
    };
    const reader = this;
    this.#stream = this.#hub.open(
      { userId, sessionId, kind: "user" },
      {
        get credit() {
          return reader.credit;
        },
        send,
        fail,
      },
    );
  }

  ask(kind: Request): void {
    this.#stream.receive(() => create(SyncRequestSchema, { kind }));
  }

  /** A stream that comes without a cursor is read from its start. */
  subscribe(...streams: (Subscription | StreamRef)[]): void {
    const list = streams.map((stream) =>
      "kind" in stream ? { stream: toStreamKey(stream) } : stream,
    );
    this.ask({ case: "subscribe", value: { streams: list } });
  }

  grant(bytes: number): void {
    this.credit += bytes;
    this.#stream.sendWaiting();
  }

  close(): void {
    this.#hub.close(this.#stream);
  }

  /** Takes what has come, each thing in a few words: "timeline messageSent", "error accessDenied". */
  take(): string[] {
    return this.responses.splice(0).flatMap((response) => {
      switch (response.case) {
        case "batch": {
          const stream = fromStreamKey(response.value.stream)?.kind;
          return response.value.events.map(
            ({ event }) => `${stream} ${event?.kind.value?.kind.case}`,
          );
        }
        case "error":
          return `${fromStreamKey(response.value.stream)?.kind} ${response.value.kind.case}`;
        case "ephemeral":
          return `ephemeral ${response.value.kind.case}`;
        default:
          return response.case ?? "nothing";
      }
    });
  }
}
