import type { MessageInitShape } from "@bufbuild/protobuf";
import type { EphemeralEventSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import { callsShownTo } from "../calls/outsiders";
import type { Engine, Hub } from "../core/engine";
import type { Caller } from "../core/methods";
import { refuse, tooOften } from "../core/refusals";
import type { EphemeralTo, Outcome } from "../core/transaction";
import { Cursors } from "./cursors";
import { Presences } from "./presences";
import { type Outlet, SyncStream } from "./sync-stream";

/** `Sync` calls of one person: a page has one, and lines that died leave theirs for a while. */
const MOST_STREAMS = 100;

/** All open `Sync` calls: takes what transactions have to tell to the people concerned. */
export class SyncHub implements Hub {
  readonly cursors: Cursors;
  readonly presences: Presences;
  readonly #streams = new Map<string, Set<SyncStream>>();

  constructor(readonly engine: Engine) {
    this.cursors = new Cursors(engine.database);
    this.presences = new Presences(engine, (userId) => this.#tellPresences([userId]));
  }

  open(caller: Caller, outlet: Outlet): SyncStream {
    const stream = new SyncStream(this, caller, outlet);
    for (const event of this.engine.look((tx) => callsShownTo(tx, caller.userId))) {
      stream.pass(event);
    }
    const others = this.#streams.get(caller.userId);
    if (others) {
      const [oldest] = others;
      if (others.size >= MOST_STREAMS) oldest?.fail(tooOften(1));
      others.add(stream);
    } else {
      this.#streams.set(caller.userId, new Set([stream]));
      this.presences.arrived(caller.userId);
    }
    return stream;
  }

  /** The call is over, for whatever reason. */
  close(stream: SyncStream): void {
    const { userId } = stream.caller;
    const streams = this.#streams.get(userId);
    if (!streams?.delete(stream) || streams.size > 0) return;
    this.#streams.delete(userId);
    this.presences.left(userId);
  }

  isOpen(stream: SyncStream): boolean {
    return this.#streams.get(stream.caller.userId)?.has(stream) ?? false;
  }

  isConnected(userId: string): boolean {
    return this.#streams.has(userId);
  }

  /** All of the person's devices do: each counts for itself. */
  follows(userId: string, timelineId: string): boolean {
    return this.#of(userId).every((stream) => stream.follows(timelineId));
  }

  deliver({ grown, lost, ephemeral, activities, presence, endedSessions }: Outcome): void {
    for (const { userId, activities: now } of activities) this.presences.does(userId, now);
    const all = this.#all();
    if (all.length === 0) return;
    // Everybody is told before anything is sent, for sending can make further events.
    for (const stream of all) stream.logsGrew(grown);
    for (const { userId, streams } of lost) {
      for (const stream of this.#of(userId)) stream.lose(streams);
    }
    for (const { to, event } of ephemeral) this.#pass(to, event);
    for (const stream of all) stream.sendWaiting();
    if (presence.length > 0) this.#tellPresences(presence);
    for (const stream of all) {
      if (endedSessions.includes(stream.caller.sessionId)) {
        stream.fail(refuse("auth", "sessionRevoked"));
      }
    }
  }

  #all(): SyncStream[] {
    return [...this.#streams.values()].flatMap((streams) => [...streams]);
  }

  #of(userId: string): SyncStream[] {
    return [...(this.#streams.get(userId) ?? [])];
  }

  #pass(to: EphemeralTo, event: MessageInitShape<typeof EphemeralEventSchema>): void {
    if ("userId" in to) {
      for (const stream of this.#of(to.userId)) stream.pass(event);
    } else if ("everybody" in to) {
      for (const stream of this.#all()) stream.pass(event);
    } else {
      for (const stream of this.#all()) {
        if (stream.caller.userId !== to.except) stream.passFrom(to.followersOf, event);
      }
    }
  }

  #tellPresences(userIds: readonly string[]): void {
    for (const stream of this.#all()) {
      for (const userId of userIds) stream.presenceChanged(userId);
      stream.sendWaiting();
    }
  }
}
