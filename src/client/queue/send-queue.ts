import type { SendMessageRequest } from "@proto/ulmera/v1/rpc/timeline_pb";
import { ValueStore } from "@/lib/store/value-store";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { OperationTelemetry } from "@/telemetry/operations";
import type { TraceCarrier } from "@/telemetry/trace-carrier";
import { coreLog } from "@/wire/core-logger";
import { PendingState } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { isChatGone } from "../errors/failure-meaning";
import type { UploadAttachment } from "./attachment-uploads";
import { Delivery, type Outcome, type SendMessage } from "./delivery";
import { HeldMessages } from "./held-messages";
import type { OutboxStore } from "./outbox-store";
import type { PackedMessage, PendingMessage, PreparedMedia } from "./pending-message";
import { RetryPause } from "./retry-pause";

/** The codes of calls to the tab that sends when there is none right now. */
const noTabAnswers: readonly number[] = [StatusCode.Cancelled, StatusCode.DeadlineExceeded];

/** How long a message waits for an older one that another tab still has. */
const PATIENCE_MS = 2000;

/** How long another tab waits to hear what became of a message, before it asks again. */
const FATE_MS = 20_000;

export type SendQueueOptions = {
  send: SendMessage;
  upload?: UploadAttachment;
  telemetry?: OperationTelemetry;
  /** Epoch milliseconds. */
  now?: () => number;
};

/** What became of a message that another tab was given. */
export type Fate = "waits" | "needs nobody" | "unknown";

/** The tab that sends, as the others reach it. */
export type SendingTab = Pick<SendQueue, "adopt" | "fateOf">;

type NewMessage = Pick<
  PendingMessage,
  "timelineId" | "request" | "trace" | "scheduleAtMs" | "attachments"
>;

/**
 * Holds every outgoing message until the service has it, and sends one at a time, the oldest first. A
 * message whose files are still on their way holds up only those behind it in its timeline.
 *
 * idle → draining: a message came, its files are with the service, or `kick`
 * draining → idle: nothing is left that can be sent
 * draining → pausing: the line is down; the next message, `kick` or the end of the pause go on
 * draining → flood pause: the service wants no messages for a time, and nothing cuts that short
 * any → following: another tab sends, and each message goes to that one; `lead` ends this
 * any → stopped: the session is over; its messages must never go out under another one
 */
export class SendQueue {
  readonly draining = new ValueStore(false);

  readonly #telemetry: OperationTelemetry;
  readonly #now: () => number;
  readonly #held: HeldMessages;
  readonly #delivery: Delivery;
  readonly #pause = new RetryPause(() => this.#tryAgain());
  readonly #writtenIds = new Set<string>();
  readonly #end = new AbortController();
  #floodTimer: ReturnType<typeof setTimeout> | undefined;
  /** Null while it is this one. */
  #sender: SendingTab | null = null;
  /** Ends the wait for a message that this tab is sending. */
  #stopWaiting = () => {};

  constructor({
    send,
    upload,
    telemetry = new OperationTelemetry(),
    now = Date.now,
  }: SendQueueOptions) {
    this.#telemetry = telemetry;
    this.#now = now;
    this.#held = new HeldMessages(upload, (...end) => this.#uploadEnded(...end));
    const { uploads } = this.#held;
    this.#delivery = new Delivery({ uploads, send, telemetry, now, end: this.#end.signal });
  }

  /** The messages by random id. */
  get pending() {
    return this.#held.shown.rows;
  }

  /** The random ids of each timeline's messages, in the order in which they were written. */
  get pendingIdsByTimeline() {
    return this.#held.shown.idsByTimeline;
  }

  /** Keeps the messages there from now on. */
  attachOutbox(store: OutboxStore): void {
    this.#held.outbox.attach(store);
  }

  /**
   * Another tab sends from now on: it is given everything that is here and everything to come. The
   * outbox belongs to both: what lies there is sent even if this tab closes before. What is too large for
   * it stays here as well, until it has arrived.
   */
  follow(sender: SendingTab): void {
    this.#sender = sender;
    this.#held.takeBack();
    // The other tab finds refused messages in the outbox, and tries them again as after a reload.
    for (const { randomId, error } of [...this.pending.values()]) {
      if (error && !isChatGone(error)) this.#held.shown.unreject(randomId);
    }
    this.#held.uploads.stop();
    clearTimeout(this.#floodTimer);
    this.#floodTimer = undefined;
    // The line may be dead: the other tab sends at once what this one is still sending, and what follows.
    this.#stopWaiting();
    this.kick();
  }

  /** This tab is about to close: whoever sends gets everything at once. */
  leave(): void {
    for (const message of this.#held.shown.waiting()) {
      this.#sender?.adopt(this.#held.pack(message)).catch(() => {}); // or the next one
    }
  }

  /** This tab sends, as at first. */
  lead(): void {
    this.#sender = null;
    this.#held.takeBack();
    this.kick();
  }

  /** Takes a message over from another tab; given twice, it is sent once. Resolves when it is safe. */
  async adopt(packed: PackedMessage): Promise<void> {
    this.#addPacked([packed]);
    this.#begin();
    await this.#held.outbox.saveNew(packed.message.randomId);
  }

  /** Resolves when the message needs nobody any more, or after a while. */
  async fateOf(randomId: string): Promise<Fate> {
    if (this.pending.has(randomId)) await this.#changeOfFate(randomId);
    if (this.pending.has(randomId)) return "waits";
    return this.#held.isKnown(randomId) ? "needs nobody" : "unknown";
  }

  /** Whether a message is here that a reload would lose. */
  get hasUnstored() {
    return this.#held.outbox.hasUnstored;
  }

  /** Resolves when every message that is here now lies in the outbox, for other tabs to find. */
  async stored(): Promise<void> {
    await Promise.all([...this.pending.keys()].map((id) => this.#held.outbox.written(id)));
  }

  /** The user wrote this message in this tab. */
  isWrittenHere(randomId: string): boolean {
    return this.#writtenIds.has(randomId);
  }

  /** Goes on with what an earlier page didn't get sent. */
  async restore(): Promise<void> {
    if (this.#addPacked(await this.#held.outbox.loadAll()) > 0) this.kick();
  }

  enqueue(timelineId: string, request: SendMessageRequest, trace: TraceCarrier = {}): string {
    return this.#enqueue({ timelineId, request, trace }, []);
  }

  enqueueWithMedia(
    timelineId: string,
    request: SendMessageRequest,
    media: readonly PreparedMedia[],
    { scheduleAtMs }: { scheduleAtMs?: number } = {},
    trace: TraceCarrier = {},
  ): string {
    const attachments = media.map(({ fileName, mime, blob, kind, localUrl, image }) => {
      return { name: fileName, mime, size: blob.size, kind, localUrl, ...image, progress: 0 };
    });
    const withoutFiles = media.length > 0 ? { ...request, files: [] } : request;
    const fields = { timelineId, request: withoutFiles, trace, scheduleAtMs, attachments };
    return this.#enqueue(fields, media);
  }

  /** The message came back over the stream: the service has it, whatever the call will say. */
  confirm(randomId: string): void {
    const isPending = this.pending.has(randomId);
    this.#delivery.noteEcho(randomId, isPending);
    if (isPending) this.#held.drop(randomId);
  }

  /** Ends the upload and forgets the message. */
  cancelMedia(randomId: string): void {
    this.#telemetry.event("queue.cancelled", { randomId });
    this.#held.drop(randomId);
  }

  discard(randomId: string): void {
    this.#telemetry.event("queue.discarded", { randomId });
    this.#held.drop(randomId);
  }

  /** Sends a rejected message again. */
  retry(randomId: string): void {
    if (!this.#held.shown.unreject(randomId)) return;
    this.#telemetry.event("queue.retry.requested", { randomId });
    this.kick();
  }

  /** The oldest first. */
  byTimeline(timelineId: string): PendingMessage[] {
    return this.#held.shown.ofTimeline(timelineId);
  }

  /** Something changed for the better: tries at once, and soon again. */
  kick(): void {
    this.#pause.reset();
    this.#tryAgain();
  }

  drain(): void {
    if (this.draining.get() || this.#floodTimer || this.#isStopped) return;
    this.draining.set(true);
    void this.#sendAll();
  }

  /** For good: the next session has a queue of its own. What wasn't sent stays in the outbox. */
  stop(): void {
    this.#end.abort();
    this.#pause.stop();
    clearTimeout(this.#floodTimer);
    this.#held.uploads.stop();
  }

  get #isStopped(): boolean {
    return this.#end.signal.aborted;
  }

  #enqueue(fields: NewMessage, media: readonly PreparedMedia[]): string {
    const randomId = uuidToString(fields.request.randomId) ?? randomUuid();
    const request = { ...fields.request, randomId: uuidFromString(randomId) };
    const queuedAtMs = this.#held.nextPlace(this.#now());
    const state = PendingState.Pending;
    this.#writtenIds.add(randomId);
    this.#held.add({ ...fields, request, randomId, state, error: null, queuedAtMs }, media);
    const { timelineId } = fields;
    const attachments = media.length || undefined;
    this.#telemetry.event("queue.enqueued", { randomId, timelineId, attachments });
    void this.#held.outbox.saveNew(randomId);
    this.#begin();
    return randomId;
  }

  /** Answers how many are new here. */
  #addPacked(packed: readonly PackedMessage[]): number {
    const { added, awaited } = this.#held.addPacked(packed);
    if (awaited.length > 0) setTimeout(() => this.#goOnWithout(awaited), PATIENCE_MS);
    return added;
  }

  #changeOfFate(randomId: string): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        stopListening();
        resolve();
      };
      const timer = setTimeout(end, FATE_MS);
      const stopListening = this.pending.listenKey(randomId, () => {
        if (!this.pending.has(randomId)) end();
      });
    });
  }

  /** Files go up while earlier messages are still on their way. */
  #begin(): void {
    if (!this.#sender) this.#held.uploads.warmUp();
    this.drain();
  }

  #tryAgain(): void {
    this.#held.uploads.retryFailed();
    this.#begin();
  }

  #goOnWithout(randomIds: readonly string[]): void {
    this.#held.stopAwaiting(randomIds);
    if (!this.#isStopped) this.#begin();
  }

  #uploadEnded(randomId: string, cause?: unknown): void {
    if (this.#isStopped || this.#sender) return;
    if (cause !== undefined) {
      const outcome = this.#delivery.outcomeOf(randomId, UlmeraError.from(cause));
      if (!this.#goesOnAfter(randomId, outcome)) return;
    }
    this.#begin();
  }

  /** The oldest message that can go. */
  #next(): PendingMessage | undefined {
    const waiting = this.#held.shown.waiting();
    if (this.#sender) return waiting[0];
    const heldUp = new Set(this.#held.awaitingTimelines);
    return waiting.find(({ randomId, timelineId }) => {
      if (!this.#held.uploads.isDone(randomId)) heldUp.add(timelineId);
      return !heldUp.has(timelineId);
    });
  }

  async #sendAll(): Promise<void> {
    try {
      while (!this.#isStopped) {
        const next = this.#next();
        const sender = this.#sender;
        if (!next || !(await (sender ? this.#handOver(next, sender) : this.#deliver(next)))) return;
      }
    } finally {
      this.draining.set(false);
    }
  }

  /** Like `#deliver`, by way of the tab that sends. */
  async #handOver({ randomId }: PendingMessage, sender: SendingTab): Promise<boolean> {
    // Written after the other tab has sent it, it would be sent again at the next start.
    await this.#held.outbox.written(randomId);
    const message = this.pending.get(randomId);
    if (!message) return true;
    try {
      await sender.adopt(this.#held.pack(message));
    } catch (cause) {
      if (this.#isStopped || this.#sender !== sender) return true;
      if (!noTabAnswers.includes(UlmeraError.from(cause).code)) return this.#deliver(message);
      this.#pause.start();
      return false;
    }
    // The tab that took it may be gone again. Sent by both, the message still arrives once.
    const isLent = this.#sender === sender && this.#held.giveAway(randomId);
    if (isLent) void this.#watch(randomId, sender);
    this.#pause.reset();
    return true;
  }

  /** Sees a lent message through: the tab that has it may go before it is sent. */
  async #watch(randomId: string, sender: SendingTab): Promise<void> {
    let fate: Fate | null = "waits";
    while (fate === "waits" && this.#sender === sender) {
      fate = await sender.fateOf(randomId).catch((cause) => {
        // An older version of the app can't tell. Then the message stays here until the roles change.
        return noTabAnswers.includes(UlmeraError.from(cause).code) ? "unknown" : null;
      });
    }
    if (fate === "needs nobody") this.#held.drop(randomId);
    if (fate !== "unknown" || this.#sender !== sender || this.#isStopped) return;
    this.#held.takeBack([randomId]);
    this.#begin();
  }

  /** False when the queue has to wait before it goes on. */
  async #deliver(message: PendingMessage): Promise<boolean> {
    const { randomId } = message;
    const sender = this.#sender;
    this.#held.uploads.warmUp();
    const outcome = await Promise.race([
      this.#attempt(message),
      new Promise<null>((resolve) => {
        this.#stopWaiting = () => resolve(null);
      }),
    ]);
    // How a try failed here says nothing about the tab that sends now.
    if (outcome === null || this.#isStopped || this.#sender !== sender) return true;
    return this.#goesOnAfter(randomId, outcome);
  }

  async #attempt(message: PendingMessage): Promise<Outcome> {
    const outcome = await this.#delivery.attempt(message);
    if (outcome.kind === "sent") {
      this.#held.drop(message.randomId);
      this.#pause.reset();
    }
    return outcome;
  }

  #goesOnAfter(randomId: string, outcome: Outcome): boolean {
    if (outcome.kind === "flood") {
      this.#pauseForFlood(randomId, outcome.seconds * 1000);
      return false;
    }
    // Cancelled meanwhile, or confirmed by its echo.
    if (!this.pending.has(randomId)) return true;
    if (outcome.kind === "delayed") {
      const { delayMs } = this.#pause;
      this.#telemetry.event("queue.retry.scheduled", { delayMs, code: outcome.error.code });
      this.#pause.start();
      return false;
    }
    if (outcome.kind === "refused") this.#reject(randomId, outcome.error);
    return true;
  }

  #reject(randomId: string, error: UlmeraError): void {
    coreLog.warn("send rejected", { randomId, message: error.message });
    const refusals = (this.pending.get(randomId)?.refusals ?? 0) + 1;
    this.#held.shown.change(randomId, { state: PendingState.Rejected, error, refusals });
    // Nobody could take it back there, every start would fail with it anew, and it would post itself
    // when the user joins the chat again.
    if (isChatGone(error)) this.#held.forgetStored(randomId);
    else void this.#held.outbox.save(randomId);
  }

  #pauseForFlood(randomId: string, delayMs: number): void {
    coreLog.warn("send flood-paused", { randomId, delayMs });
    this.#floodTimer = setTimeout(() => {
      this.#floodTimer = undefined;
      this.drain();
    }, delayMs);
  }
}
