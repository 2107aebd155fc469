import { SingleFlight } from "@/lib/single-flight";
import { uuidFromString } from "@/schema/ids";
import type { OperationHandle } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import { type StreamRef, streamKeyString } from "@/wire/ids";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { keepTrying } from "../keep-trying";
import type { ChatStreams } from "./chat-streams";
import type { SyncContext } from "./context";
import { applyTimelineState } from "./state-answers";

/** How a call ends that says nothing about what it asked for. */
const troubleOnTheWay: readonly number[] = [
  StatusCode.Cancelled,
  StatusCode.Unknown,
  StatusCode.DeadlineExceeded,
  StatusCode.Unavailable,
  StatusCode.Unauthenticated,
];

/** The user may not read the stream, or it is gone. */
const isRefusal = ({ code, scope }: UlmeraError): boolean =>
  scope === null ? !troubleOnTheWay.includes(code) : scope !== "auth" && scope !== "rateLimit";

/** Fetches chats and timelines anew whose place in the log the service no longer knows. */
export class StreamRecovery {
  readonly #context: SyncContext;
  readonly #streams: ChatStreams;
  readonly #onTimelineRecovered: (timelineId: string) => void;
  readonly #recoveries = new SingleFlight<void>();

  /** `onTimelineRecovered` is called for a timeline that goes on without its loaded history. */
  constructor(
    context: SyncContext,
    streams: ChatStreams,
    onTimelineRecovered: (timelineId: string) => void,
  ) {
    this.#context = context;
    this.#streams = streams;
    this.#onTimelineRecovered = onTimelineRecovered;
  }

  /**
   * Resolves when the stream goes on, or when the service refused it for good. Fails when the line
   * broke: then the book still has the stream among the lost ones.
   */
  async recover(stream: StreamRef): Promise<void> {
    const { book, telemetry } = this.#context;
    const key = streamKeyString(stream);
    if (!book.follows(stream)) return;
    book.lost.set(key, stream);
    book.forgetPlace(stream);
    try {
      await this.#recoveries.run(key, () =>
        telemetry.run("sync.recoverStream", (operation) => this.#fetch(stream, operation)),
      );
    } catch (error) {
      coreLog.warn("stream recovery failed", key, error);
      if (!isRefusal(UlmeraError.from(error))) throw error;
      book.drop(stream);
    }
  }

  /** The engine stopped: what is under way fails, and the next start begins anew with it. */
  stop(): void {
    this.#recoveries.forget();
  }

  /**
   * Tries again what failed before, while this line is open. It doesn't break the line a second
   * time: one chat that can't be fetched must not stop all others.
   */
  recoverLost(isOpen: () => boolean): void {
    for (const stream of this.#context.book.lost.values()) {
      void keepTrying(() => this.recover(stream), isOpen);
    }
  }

  async #fetch(stream: StreamRef, operation: OperationHandle): Promise<void> {
    const { book } = this.#context;
    if (stream.kind === "chat") await this.#streams.fetchChat(stream.id, operation);
    else await this.#fetchTimeline(stream, operation);
    // The chat may have been left meanwhile.
    if (!book.lost.delete(streamKeyString(stream))) return;
    this.#streams.subscribe([stream]);
    // Nobody knows what was planned or answered meanwhile.
    if (stream.kind === "chat") this.#context.world.tables.listedEvents.delKey(stream.id);
    else this.#onTimelineRecovered(stream.id);
  }

  async #fetchTimeline(stream: StreamRef, operation: OperationHandle): Promise<void> {
    const { world, sync, book, answerOf } = this.#context;
    const request = { timelineId: uuidFromString(stream.id) };
    const state = await answerOf(sync.getTimelineState(request, operation.options()));
    // Left meanwhile, or found again by a new beginning, with its history.
    if (!book.lost.has(streamKeyString(stream))) return;
    // What was missed leaves a hole of unknown size in the history.
    world.tables.windows.delKey(stream.id);
    // All may be deleted: then the state names none.
    if (!state.lastMessage) world.tables.lastMessages.delKey(stream.id);
    applyTimelineState(world, stream.id, state);
    book.adopt(stream, state.cursor);
    world.touchTimeline(stream.id);
    world.touchPins(stream.id);
  }
}
