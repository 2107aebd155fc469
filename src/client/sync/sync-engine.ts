import type { SyncResponse } from "@proto/ulmera/v1/events/service_pb";
import { ValueStore } from "@/lib/store/value-store";
import { OperationTelemetry } from "@/telemetry/operations";
import { coreLog } from "@/wire/core-logger";
import { SyncPhase } from "@/wire/phases";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import type { World } from "../world/world";
import { Bootstrap } from "./bootstrap";
import { Channel } from "./channel";
import { ChatStreams } from "./chat-streams";
import { createClock, type SyncClock } from "./clock";
import type { SyncClient, SyncContext } from "./context";
import { type CursorStore, MemoryCursorStore } from "./cursor-stores";
import { keepTypingPruned } from "./ephemeral";
import { watchPage } from "./page-liveness";
import { PresenceFocus } from "./presence-focus";
import { ResponseReader } from "./response-reader";
import { ShownChats } from "./shown-chats";
import { StreamBook } from "./stream-book";
import { type Run, StreamLoop } from "./stream-loop";
import { StreamRecovery } from "./stream-recovery";
import type { SyncHooks } from "./sync-hooks";

export type SyncEngineOptions = {
  world: World;
  sync: SyncClient;
  storage?: CursorStore;
  hooks?: SyncHooks;
  /** A guest follows one timeline and has no state of their own. */
  guest?: { selfId: string; timelineId: string };
  telemetry?: OperationTelemetry;
  clock?: SyncClock;
};

/**
 * Keeps the world in step with the service: one state answer, then one stream of events, opened
 * again whenever it ends. The phases:
 *
 * idle → bootstrapping: `start`
 * idle → live: `start`, in a tab that has just copied the world of one whose streams were open
 * bootstrapping → live: the state is in the world, and a stream is asked for
 * bootstrapping, live → reconnecting: that failed, or the stream broke; after a pause it goes on
 * live → live: the stream ended in peace, also by `nudge`
 * live, reconnecting → bootstrapping: the next stream needs a state answer first
 * any → reconnecting: the service refuses the session; nothing is tried until `resumeAuth`
 * any → idle: `stop`
 */
export class SyncEngine {
  readonly phase = new ValueStore<SyncPhase>(SyncPhase.Idle);
  readonly #context: SyncContext;
  readonly #guest: SyncEngineOptions["guest"];
  readonly #clock: SyncClock;
  readonly #bootstrap: Bootstrap;
  readonly #streams: ChatStreams;
  readonly #recovery: StreamRecovery;
  readonly #reader: ResponseReader;
  readonly #focus: PresenceFocus;
  readonly #shown: ShownChats;
  readonly #loop: StreamLoop;
  #isRunning = false;
  /** The run's number, which moves on at every stop: whoever waited for something compares it. */
  #generation = 0;
  #channel: Channel | null = null;
  #stopWatching: (() => void)[] = [];

  constructor(options: SyncEngineOptions) {
    const { world, sync, hooks = {}, telemetry = new OperationTelemetry() } = options;
    this.#guest = options.guest;
    this.#clock = options.clock ?? createClock();
    this.#context = {
      world,
      sync,
      hooks,
      telemetry,
      book: new StreamBook(),
      send: (kind) => {
        this.#channel?.send(kind);
        return this.#channel !== null;
      },
      line: () => this.#channel,
      answerOf: (call) => this.#answerOf(call),
      caughtUp: () => this.#answerOf(this.#channel?.caughtUp() ?? Promise.resolve()),
    };
    this.#streams = new ChatStreams(this.#context);
    const storage = options.storage ?? new MemoryCursorStore();
    this.#bootstrap = new Bootstrap(this.#context, this.#streams, storage);
    this.#focus = new PresenceFocus(this.#context);
    this.#shown = new ShownChats(this.#context, this.#streams, () => this.#focus.openChats);
    this.#loop = new StreamLoop(this.#context, this.#clock, this.phase);
    this.#recovery = new StreamRecovery(this.#context, this.#streams, (timelineId) =>
      this.#timelineRecovered(timelineId),
    );
    this.#reader = new ResponseReader(this.#context, this.#streams, this.#recovery, () => {
      this.#bootstrap.require("anew");
      this.#channel?.end();
    });
  }

  /**
   * Resolves once the first state is in the world, or is put off because the line is down. A world whose
   * streams bring all that it misses needs none.
   */
  async start(): Promise<void> {
    if (this.#isRunning) return;
    const { telemetry, world } = this.#context;
    const generation = this.#generation;
    const run = { generation, isCurrent: () => generation === this.#generation };
    this.#isRunning = true;
    telemetry.event("sync.started");
    this.#focus.attach();
    this.#stopWatching = [
      telemetry.state("sync", () => this.#diagnostics()),
      keepTypingPruned(world),
      () => this.#focus.detach(),
      watchPage(() => this.nudge()),
    ];
    if (this.#guest) await this.#beginAsGuest(this.#guest, run);
    else await this.#begin(run);
    if (!run.isCurrent()) return;
    void this.#loop.run(run, () => this.#stream(run));
    // The last master may have stored later ones than this world has reached.
    if (!this.#bootstrap.isNeeded) void this.#savePlaces();
  }

  async stop(): Promise<void> {
    if (!this.#isRunning) return;
    this.#context.telemetry.event("sync.stopped", { generation: this.#generation });
    this.#isRunning = false;
    this.#generation++;
    for (const stopWatching of this.#stopWatching.splice(0)) stopWatching();
    this.#streams.forgetOpenings();
    this.#recovery.stop();
    this.#channel?.end();
    this.#loop.wake();
    this.#loop.resumeAuth();
    this.phase.set(SyncPhase.Idle);
  }

  /** Stops and forgets everything: for signing out. */
  async resetAll(): Promise<void> {
    await this.stop();
    this.#context.world.reset();
    this.#focus.clear();
    await this.#bootstrap.clear();
  }

  /** Opens a fresh stream at once: the one that is open may be dead without knowing. */
  nudge(): void {
    if (!this.#isRunning) return;
    this.#context.telemetry.event("sync.nudge", { generation: this.#generation });
    coreLog.info("sync nudge: force redial");
    this.#channel?.end();
    this.#loop.wake();
  }

  /** A refused session may have been renewed. */
  resumeAuth(): void {
    this.#loop.resumeAuth();
  }

  /** Fetches what is missing of a chat, and follows it and its timeline. */
  openChat(chatId: string): Promise<void> {
    return this.#streams.openChat(chatId);
  }

  /** Fetches the timeline's state if it is missing, and follows it. */
  openTimeline(timelineId: string): Promise<void> {
    return this.#streams.openTimeline(timelineId);
  }

  /** Stops following a chat that the user only looked at. */
  closeChat(chatId: string): void {
    this.#streams.closeChat(chatId);
  }

  /** The user is no longer in this chat: stops following it and forgets it. */
  dropChat(chatId: string): void {
    this.#streams.dropChat(chatId);
  }

  /** The chat is on screen, once more than before. */
  showChat(chatId: string): void {
    this.#focus.showChat(chatId);
  }

  hideChat(chatId: string): void {
    this.#focus.hideChat(chatId);
  }

  /** Whose presence a screen needs; an empty list ends it. */
  setPresenceInterest(source: string, userIds: readonly string[]): void {
    this.#focus.setInterest(source, userIds);
  }

  async #answerOf<Answer>(call: Promise<Answer>): Promise<Answer> {
    const run = this.#generation;
    const answer = await call;
    if (run !== this.#generation) throw new UlmeraError(StatusCode.Cancelled, "sync was stopped");
    return answer;
  }

  async #begin(run: Run): Promise<void> {
    await this.#bootstrap.loadPlaces();
    if (!run.isCurrent() || !this.#bootstrap.isNeeded) return;
    this.phase.set(SyncPhase.Bootstrapping);
    try {
      await this.#bootstrap.run();
    } catch (error) {
      if (!run.isCurrent()) return;
      const { message } = UlmeraError.from(error);
      coreLog.warn("bootstrap failed at start (offline?), deferred to channel", message);
    }
  }

  async #beginAsGuest(guest: { selfId: string; timelineId: string }, run: Run): Promise<void> {
    const { world, book } = this.#context;
    this.phase.set(SyncPhase.Bootstrapping);
    world.reset();
    world.stateNeed.set(null);
    book.clear();
    world.selfId.set(guest.selfId);
    try {
      await this.#streams.openTimeline(guest.timelineId);
    } catch (error) {
      // Stopped, so that another start can try again.
      if (run.isCurrent()) await this.stop();
      throw error;
    }
  }

  /** Opens a stream and reads it to its end, with the state before it if that is needed. */
  #stream(run: Run): Promise<void> {
    return this.#context.telemetry.run("sync.runChannel", async (operation) => {
      if (!this.#guest && this.#streams.isMissingChats) this.#bootstrap.require("on top");
      // A timeline recovered while the state is being stored needs one more: it may hold messages that
      // this one doesn't count.
      while (this.#bootstrap.isNeeded) {
        this.phase.set(SyncPhase.Bootstrapping);
        await this.#bootstrap.run();
        if (!run.isCurrent()) return;
      }
      const channel = new Channel(
        {
          apply: (response) => this.#apply(response),
          settle: () => this.#settle(channel),
        },
        this.#clock,
      );
      this.#channel = channel;
      this.#streams.subscribe(this.#context.book.readable());
      this.#focus.streamOpened();
      this.phase.set(SyncPhase.Live);
      const isOpen = () => this.#channel === channel;
      this.#shown.restore(isOpen);
      this.#recovery.recoverLost(isOpen);
      await channel.read(this.#context.sync, operation).finally(() => {
        if (this.#channel === channel) this.#channel = null;
        if (run.isCurrent()) void this.#savePlaces();
      });
    });
  }

  #apply(response: SyncResponse): void | Promise<void> {
    const waiting = this.#reader.apply(response);
    // Another tab may take the work over meanwhile, and would count again what is applied already.
    if (waiting) void this.#savePlaces();
    return waiting;
  }

  async #settle(channel: Channel): Promise<void> {
    await this.#savePlaces();
    this.#refreshIfNeeded(channel);
  }

  async #savePlaces(): Promise<void> {
    if (this.#context.book.hasChanged) await this.#bootstrap.savePlaces();
  }

  #timelineRecovered(timelineId: string): void {
    this.#shown.timelineRecovered(timelineId);
    if (this.#guest) return;
    // No event will count the messages that were missed: the next state does.
    this.#bootstrap.require("on top");
    if (this.#channel) this.#refreshIfNeeded(this.#channel);
  }

  /** A state comes before a stream, where no event can overtake it, and once for all losses. */
  #refreshIfNeeded(channel: Channel): void {
    if (channel.isIdle && this.#bootstrap.isNeeded) channel.end();
  }

  #diagnostics(): object {
    const { book } = this.#context;
    return {
      phase: this.phase.get(),
      running: this.#isRunning,
      generation: this.#generation,
      subscriptions: [...book.desired.keys()],
      sequences: Object.fromEntries([...book.lastSeq].map(([key, seq]) => [key, String(seq)])),
      // A cursor lets its bearer read on, so only its size is told.
      cursors: [...book.cursors].map(([key, { length }]) => ({ key, bytes: length })),
      presenceFocus: this.#focus.current,
      deferredBootstrap: this.#bootstrap.isNeeded,
      authLost: this.#loop.isParked,
    };
  }
}
