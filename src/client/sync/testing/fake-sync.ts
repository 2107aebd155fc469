/*
 * Plays the service's side of sync in memory, so that a test decides each answer and reads back
 * what the client asked. State calls note their kind and build a message from a function that the
 * test may replace. Each stream call adds a new stream: what the test sends goes through its queue
 * to the client, while the client's requests are read alongside and kept as short texts.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  type GetChatStateResponse,
  GetChatStateResponseSchema,
  type GetTimelineStateResponse,
  GetTimelineStateResponseSchema,
  type GetUserStateResponse,
  GetUserStateResponseSchema,
  type SyncResponse,
  SyncResponseSchema,
} from "@proto/ulmera/v1/events/service_pb";
import { AsyncQueue } from "@/wire/async-queue";
import { fromStreamKey, type StreamRef, streamKeyString, toStreamKey } from "@/wire/ids";
import type { CallOptions } from "@/wire/rpc-call";
import type { SyncClient } from "../context";
import type { SyncRequestInit } from "../request-queue";

type ResponseKind = NonNullable<MessageInitShape<typeof SyncResponseSchema>["kind"]>;
type Events = NonNullable<Extract<ResponseKind, { case: "batch" }>["value"]["events"]>;

/** A service whose answers the test gives. An answer that throws is a call that fails. */
export class FakeSync implements SyncClient {
  /** The state answers that were asked for. */
  readonly asked: ("user" | "chat" | "timeline")[] = [];
  readonly streams: FakeStream[] = [];
  /**
   * Called anew for each request, so a test can swap the function between two calls. The request
   * is noted before it runs, so failed calls are in the list too.
   */
  userState = (): MessageInitShape<typeof GetUserStateResponseSchema> => ({});
  chatState = (): MessageInitShape<typeof GetChatStateResponseSchema> => ({});
  timelineState = (): MessageInitShape<typeof GetTimelineStateResponseSchema> => ({});

  /** The one opened last. */
  get stream(): FakeStream {
    // The cast hides that this is undefined until the first stream is asked for.
    return this.streams.at(-1) as FakeStream;
  }

  async getUserState(): Promise<GetUserStateResponse> {
    this.asked.push("user");
    return create(GetUserStateResponseSchema, this.userState());
  }

  async getChatState(): Promise<GetChatStateResponse> {
    this.asked.push("chat");
    return create(GetChatStateResponseSchema, this.chatState());
  }

  async getTimelineState(): Promise<GetTimelineStateResponse> {
    this.asked.push("timeline");
    return create(GetTimelineStateResponseSchema, this.timelineState());
  }

  /**
   * The stream is in the list as soon as this returns, but its requests are read only once the
   * caller begins to iterate. An abort ends the stream in peace instead of throwing.
   */
  sync(requests: AsyncIterable<SyncRequestInit>, { signal }: CallOptions = {}) {
    const stream = new FakeStream();
    this.streams.push(stream);
    signal?.addEventListener("abort", () => stream.end());
    return stream.open(requests);
  }
}

export class FakeStream {
  /** As text: "+" and "-" with a stream's key, a cursor in brackets, "focus" with a number. */
  readonly requests: string[] = [];
  readonly #responses = new AsyncQueue<SyncResponse>();

  send(kind: ResponseKind): void {
    this.#responses.push(create(SyncResponseSchema, { kind }));
  }

  sendEvents(ref: StreamRef, events: Events, cursor = ""): void {
    const nextCursor = new TextEncoder().encode(cursor);
    this.send({ case: "batch", value: { stream: toStreamKey(ref), events, nextCursor } });
  }

  refuse(ref: StreamRef, reason: "accessDenied" | "cursorExpired" | "cursorInvalid"): void {
    const kind = { case: reason, value: {} } as const;
    this.send({ case: "error", value: { stream: toStreamKey(ref), kind } });
  }

  end(): void {
    this.#responses.end();
  }

  break(error: unknown): void {
    this.#responses.fail(error);
  }

  /**
   * Requests are noted without waiting for them: they may go on as long as the stream does, and
   * would otherwise hold back every response.
   */
  async *open(requests: AsyncIterable<SyncRequestInit>): AsyncGenerator<SyncResponse> {
    void this.#note(requests);
    for (;;) {
      const next = await this.#responses.pull();
      if (next.done) return;
      yield next.value;
    }
  }

  async #note(requests: AsyncIterable<SyncRequestInit>): Promise<void> {
    for await (const { kind } of requests) this.requests.push(...wordsOf(kind));
  }
}

/**
 * Three users in focus give "focus 3". Leaving streams a and b gives one text, "-a -b", while
 * following them gives two, such as "+a[x]" and "+b[]", where b came without a cursor.
 */
function wordsOf(kind: SyncRequestInit["kind"]): string[] {
  const nameOf = (key: Parameters<typeof fromStreamKey>[0]) =>
    streamKeyString(fromStreamKey(key) as StreamRef);
  if (kind?.case === "presenceSubscribe") return [`focus ${kind.value.userIds?.length}`];
  if (kind?.case === "unsubscribe") {
    return [`-${kind.value.streams?.map((key) => nameOf(key as never)).join(" -")}`];
  }
  return (kind?.value?.streams ?? []).map((place) => {
    const { stream, cursor } = place as { stream: never; cursor?: Uint8Array };
    return `+${nameOf(stream)}[${new TextDecoder().decode(cursor)}]`;
  });
}
