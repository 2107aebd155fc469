import type { SyncError } from "@proto/ulmera/v1/events/err_pb";
import type { SyncEvent } from "@proto/ulmera/v1/events/events_pb";
import type {
  SyncResponse_SyncBatch as SyncBatch,
  SyncResponse,
} from "@proto/ulmera/v1/events/service_pb";
import { coreLog } from "@/wire/core-logger";
import { fromStreamKey, type StreamRef, streamKeyString } from "@/wire/ids";
import { applySyncEvent } from "../world/appliers/apply-sync-event";
import type { ApplierHooks } from "../world/appliers/effects";
import type { ChatStreams } from "./chat-streams";
import type { SyncContext } from "./context";
import { applyEphemeral } from "./ephemeral";
import type { StreamRecovery } from "./stream-recovery";

/** Applies what the service sends over the open stream. */
export class ResponseReader {
  readonly #context: SyncContext;
  readonly #streams: ChatStreams;
  readonly #recovery: StreamRecovery;
  readonly #onUserStreamLost: () => void;
  readonly #applierHooks: ApplierHooks;
  /** By stream: the event that ended a line because it couldn't be applied. */
  readonly #failedAt = new Map<string, bigint>();

  /** `onUserStreamLost` is called when the service no longer knows the place in the user's stream. */
  constructor(
    context: SyncContext,
    streams: ChatStreams,
    recovery: StreamRecovery,
    onUserStreamLost: () => void,
  ) {
    this.#context = context;
    this.#streams = streams;
    this.#recovery = recovery;
    this.#onUserStreamLost = onUserStreamLost;
    this.#applierHooks = {
      ...context.hooks,
      onChatLost: (chatId) => streams.unfollowChat(chatId),
    };
  }

  /** Gives a promise when the next response has to wait for this one. */
  apply({ kind }: SyncResponse): void | Promise<void> {
    const { world, hooks, telemetry } = this.#context;
    switch (kind.case) {
      case "batch":
        return this.#applyBatch(kind.value);
      case "error":
        return this.#applyError(kind.value);
      case "ephemeral":
        telemetry.event("sync.ephemeral", { kind: kind.value.kind.case ?? "unknown" });
        return applyEphemeral(world, kind.value, hooks, Date.now());
      case "presenceBatch":
        return world.applyPresence(kind.value.updates);
    }
  }

  #applyBatch({ stream, events, nextCursor }: SyncBatch): void {
    const { hooks, book, telemetry } = this.#context;
    const ref = fromStreamKey(stream);
    if (!ref) return;
    const key = streamKeyString(ref);
    telemetry.run("sync.onBatch", (operation) => {
      operation.event("sync.batch.received", {
        stream: key,
        events: events.length,
        previousSeq: String(book.lastSeq.get(key) ?? 0n),
        cursorBytes: nextCursor.length,
      });
      for (const { seq, event } of events) {
        // Left or closed meanwhile, perhaps by the event before.
        if (!book.desired.has(key)) return;
        if (seq <= (book.lastSeq.get(key) ?? -1n)) {
          const sequence = String(seq);
          operation.event("sync.event.discarded", { stream: key, sequence, reason: "duplicate" });
          coreLog.debug("event dedup", key, sequence);
          continue;
        }
        if (event) this.#applyEvent(key, seq, event);
        if (book.desired.has(key)) book.lastSeq.set(key, seq);
        // Last, so that nothing is applied twice when the listener fails.
        if (event) hooks.onEvent?.(event);
      }
      if (nextCursor.length === 0 || !book.desired.has(key)) return;
      book.moveTo(key, nextCursor);
    });
  }

  /**
   * The next line brings an event again that failed. When it fails there too, the world goes on
   * without it: else everything behind it would never come.
   */
  #applyEvent(key: string, seq: bigint, event: SyncEvent): void {
    try {
      applySyncEvent(this.#context.world, event, this.#applierHooks, seq);
    } catch (error) {
      const hasFailedBefore = this.#failedAt.get(key) === seq;
      this.#failedAt.set(key, seq);
      if (!hasFailedBefore) throw error;
      coreLog.error("event left out, it can't be applied", key, String(seq), error);
    }
  }

  #applyError({ stream, kind }: SyncError): void | Promise<void> {
    const ref = fromStreamKey(stream);
    return this.#context.telemetry.run("sync.onSyncError", (operation) => {
      operation.event("sync.server.event", {
        kind: kind.case ?? "unknown",
        stream: ref ? streamKeyString(ref) : "",
      });
      if (kind.case === "presenceRejected") {
        coreLog.warn("presence focus rejected", { max: kind.value.maxUserIds });
      } else if (ref && kind.case === "accessDenied") this.#dropDenied(ref);
      else if (ref?.kind === "user" && kind.case) this.#onUserStreamLost();
      else if (ref && kind.case) return this.#recovery.recover(ref);
    });
  }

  #dropDenied(ref: StreamRef): void {
    const { book, world } = this.#context;
    book.drop(ref);
    if (ref.kind === "timeline") world.dropTimeline(ref.id);
    else if (ref.kind === "chat") this.#streams.dropChat(ref.id);
  }
}
