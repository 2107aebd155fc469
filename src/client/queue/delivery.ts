import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import type { OperationTelemetry } from "@/telemetry/operations";
import { UlmeraError } from "@/wire/ulmera-error";
import { floodWaitSeconds } from "../errors/domain-details";
import { meaningOf } from "../errors/failure-meaning";
import type { AttachmentUploads } from "./attachment-uploads";
import { EchoContexts } from "./echo-contexts";
import type { PendingMessage } from "./pending-message";

/** After so many tries in a row that failed for no known reason, a message lets the others pass. */
const MOST_UNCLEAR_FAILURES = 10;

/** Resolves when the service has the message. */
export type SendMessage = (
  request: SendMessageRequest,
  message: PendingMessage,
) => Promise<unknown>;

/** How a try ended. */
export type Outcome =
  | { kind: "sent" }
  /** Nobody wants the message sent any more. */
  | { kind: "gone" }
  /** The way was blocked; the message itself may be good. */
  | { kind: "delayed"; error: UlmeraError }
  /** The service wants no messages for a time. */
  | { kind: "flood"; seconds: number }
  | { kind: "refused"; error: UlmeraError };

export type DeliveryOptions = {
  uploads: AttachmentUploads;
  send: SendMessage;
  telemetry: OperationTelemetry;
  /** Epoch milliseconds. */
  now(): number;
  /** Nothing is sent after this. */
  end: AbortSignal;
};

/** Brings a message to the service, its files first, and tells what a failure means for it. */
export class Delivery {
  readonly #options: DeliveryOptions;
  readonly #echoes = new EchoContexts();
  /** How often a message has failed in a row for no known reason. */
  readonly #unclearFailures = new Map<string, number>();

  constructor(options: DeliveryOptions) {
    this.#options = options;
  }

  async attempt(message: PendingMessage): Promise<Outcome> {
    const { uploads, send, telemetry, now, end } = this.#options;
    const { randomId, timelineId, trace, queuedAtMs } = message;
    const atMs = now();
    const about = { randomId, timelineId, queuedForMs: atMs - queuedAtMs };
    const operation = telemetry.start("queue.delivery", about, undefined, [trace]);
    this.#echoes.note(randomId, { origin: trace, delivery: operation.context, atMs });
    try {
      const request = await uploads.requestOf(randomId);
      const isWanted = request !== null && !end.aborted;
      if (isWanted) {
        await send(request, { ...message, trace: operation.context });
        operation.event("queue.accepted", { randomId });
        operation.event("queue.optimistic.settled", { randomId, source: "rpc" });
      }
      operation.end();
      return { kind: isWanted ? "sent" : "gone" };
    } catch (cause) {
      const error = UlmeraError.from(cause);
      operation.end(error);
      return this.outcomeOf(randomId, error);
    }
  }

  /** A message came back over the stream; perhaps one that was sent here. */
  noteEcho(randomId: string, optimisticPending: boolean): void {
    const { telemetry, now } = this.#options;
    const context = this.#echoes.take(randomId, now());
    if (!optimisticPending && !context) return;
    const about = { randomId, optimisticPending };
    const links = context ? [context.delivery, context.origin] : [];
    const operation = telemetry.start("queue.authoritative.echo", about, undefined, links);
    operation.event("queue.confirmed", { randomId });
    operation.end();
  }

  /** What the failure of a message, or of one of its files, means for it. */
  outcomeOf(randomId: string, error: UlmeraError): Outcome {
    const seconds = floodWaitSeconds(error);
    if (seconds !== null) return { kind: "flood", seconds: Math.max(1, seconds) };
    const meaning = meaningOf(error);
    const failures = (this.#unclearFailures.get(randomId) ?? 0) + 1;
    const isHopeless = meaning === "unclear" && failures >= MOST_UNCLEAR_FAILURES;
    if (meaning === "unclear" && !isHopeless) this.#unclearFailures.set(randomId, failures);
    else this.#unclearFailures.delete(randomId);
    return { kind: meaning === "refused" || isHopeless ? "refused" : "delayed", error };
  }
}
