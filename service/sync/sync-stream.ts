import { create, type MessageInitShape, toBinary } from "@bufbuild/protobuf";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { EphemeralEventSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import type { SyncError } from "@proto/ulmera/v1/events/err_pb";
import type { SyncEvent, UserStreamEvent } from "@proto/ulmera/v1/events/events_pb";
import type { StreamKey } from "@proto/ulmera/v1/events/keys_pb";
import {
  type StreamSubscription,
  type SyncRequest,
  SyncResponseSchema,
} from "@proto/ulmera/v1/events/service_pb";
import { DEFAULT_INITIAL_WINDOW } from "@/wire/frames";
import { fromStreamKey, type StreamRef, streamKeyString, toStreamKey } from "@/wire/ids";
import { chatOfTimeline, isMember, mayRead, rightsOf } from "../chats/access";
import type { LoggedEvent } from "../core/event-log";
import { idText } from "../core/ids";
import type { Caller } from "../core/methods";
import { tooOften } from "../core/refusals";
import { type Transaction, timelineLog } from "../core/transaction";
import { readStateOf, tellReadState } from "../messages/read-state";
import { type Batch, isMessageOfAnother, readBatch } from "./batches";
import type { SyncHub } from "./hub";
import { logOf, streamsOfMember } from "./my-streams";
import { PresenceFocus } from "./presence-focus";

/** People whose presence one stream may watch. */
const MAX_FOCUS = 200;
/** Messages, and bytes of them, that are sent before others are served. Pages give half as much credit. */
const MESSAGES = 300;
const BYTES = 2 * DEFAULT_INITIAL_WINDOW;
/** Requests that wait for their turn; the longest subscription comes as a hundred of them. */
const MOST_RECEIVED = 300;
/** What waits for credit, as when none of a page's cursors is good any more. */
const MOST_NOTES = 100_000;

/** The call that a stream answers. */
export type Outlet = {
  /** Bytes that may be sent now; a message goes out whole while this is above 0. */
  readonly credit: number;
  send(message: Uint8Array): void;
  /** Ends the call with a refusal, or with what a bug looks like from outside. */
  fail(error: unknown): void;
};

type Ephemeral = MessageInitShape<typeof EphemeralEventSchema>;
type Response = NonNullable<MessageInitShape<typeof SyncResponseSchema>["kind"]>;
type Problem = Exclude<SyncError["kind"]["case"], "presenceRejected" | undefined>;

type Subscription = {
  ref: StreamRef;
  /** The stream's name in the log. */
  log: string;
  /** The `seq` last passed. */
  position: number;
  /** The person is a member there, and is told of losing it; else the access is checked anew. */
  isOwn: boolean;
};

/**
 * One open `Sync` call. For each stream it keeps no more than a place in the log, and reads on when
 * the client has given credit:
 *
 * live → behind: a subscription begins before the end of its log, or the credit is used up
 * behind → live: everything is sent
 *
 * What waits goes out in the order timelines, chats, user: readers get the events of one
 * transaction in that order, however late.
 */
export class SyncStream {
  readonly #hub: SyncHub;
  readonly #outlet: Outlet;
  readonly #subscriptions = new Map<string, Subscription>();
  readonly #behind: Record<StreamRef["kind"], Set<Subscription>> = {
    timeline: new Set(),
    chat: new Set(),
    user: new Set(),
  };
  #isLive = true;
  #isSending = false;
  /**
   * Timelines whose messages came late, when the client adds them to counts that may know them, or
   * after it had stopped listening.
   */
  readonly #miscounted = new Set<string>();
  /** The person was shut out of these, and isn't told yet. */
  readonly #lost: StreamRef[] = [];
  readonly #received: (() => SyncRequest)[] = [];
  #isReceiving = false;
  /** What stands in no log and waits for credit. */
  readonly #notes: Response[] = [];
  readonly #focus = new PresenceFocus();

  constructor(
    hub: SyncHub,
    readonly caller: Caller,
    outlet: Outlet,
  ) {
    this.#hub = hub;
    this.#outlet = outlet;
  }

  /**
   * Takes one request, or the parts of a long one: a page asks for thousands of streams at once, and they
   * are read and looked up some at a time, in turns.
   */
  receive(...parts: (() => SyncRequest)[]): void {
    const isTooMuch = this.#received.length >= MOST_RECEIVED || this.#notes.length >= MOST_NOTES;
    if (isTooMuch) {
      this.fail(tooOften(1));
      return;
    }
    this.#received.push(...parts);
    if (!this.#isReceiving) this.#receiveNext();
  }

  #receiveNext(): void {
    try {
      const request = this.#received.shift()?.();
      if (request) this.#take(request);
    } catch (error) {
      this.fail(error);
      return;
    }
    this.#isReceiving = this.#received.length > 0;
    if (this.#isReceiving) this.#later(() => this.#receiveNext());
    else this.sendWaiting();
  }

  #take({ kind }: SyncRequest): void {
    if (kind.case === "subscribe") {
      this.#hub.engine.look((tx) => this.#subscribe(tx, kind.value.streams));
    } else if (kind.case === "unsubscribe") this.#unsubscribe(kind.value.streams);
    else if (kind.case === "presenceSubscribe") this.#watch(kind.value.userIds);
  }

  /** In the person's turn, unless the call is over by then. */
  #later(work: () => void): void {
    this.#hub.engine.turns.take(this.caller.userId, () => {
      if (this.#hub.isOpen(this)) work();
    });
  }

  follows(timelineId: string): boolean {
    return this.#subscriptions.has(timelineLog(timelineId));
  }

  // The hub tells what happened with the following, and then has it sent.

  logsGrew(logs: readonly string[]): void {
    for (const log of logs) {
      const subscription = this.#subscriptions.get(log);
      if (subscription) this.#behind[subscription.ref.kind].add(subscription);
    }
  }

  /** The person may no longer read these. The client hears of it after the event that says why. */
  lose(streams: readonly StreamRef[]): void {
    for (const ref of streams) {
      // All that a deleted chat's stream still tells is that it was deleted.
      const isDeleted = ref.kind === "chat" && !this.#chatExists(ref.id);
      if (!isDeleted) this.#drop(logOf(ref, this.caller.userId));
    }
    this.#lost.push(...streams);
  }

  /** Something that stands in no log. */
  pass(event: Ephemeral): void {
    this.#notes.push({ case: "ephemeral", value: event });
  }

  /** The same for those who follow a timeline. Who can't be told at once isn't told at all. */
  passFrom(timelineId: string, event: Ephemeral): void {
    const subscription = this.#subscriptions.get(timelineLog(timelineId));
    if (!subscription || this.#outlet.credit <= 0 || !this.#isOpen(subscription)) return;
    this.pass({ ...event, stream: toStreamKey(subscription.ref) });
  }

  presenceChanged(userId: string): void {
    this.#focus.changed(userId);
  }

  /** Sends what waits, as far as the credit allows. */
  sendWaiting(): void {
    // Sending may write events, and those lead back here. Until all streams are known, none goes first.
    if (this.#isSending || this.#isReceiving) return;
    this.#isSending = true;
    try {
      const { credit } = this.#outlet;
      let sent = 0;
      while (this.#outlet.credit > 0 && this.#sendNext()) {
        const isLong = ++sent >= MESSAGES || credit - this.#outlet.credit > BYTES;
        if (!isLong) continue;
        this.#later(() => this.sendWaiting());
        return;
      }
      this.#isLive = Object.values(this.#behind).every((waiting) => waiting.size === 0);
    } catch (error) {
      this.fail(error);
    } finally {
      this.#isSending = false;
    }
  }

  fail(error: unknown): void {
    this.#outlet.fail(error);
  }

  #subscribe(tx: Transaction, streams: readonly StreamSubscription[]): void {
    const asked = streams.flatMap(({ stream, cursor }) => {
      const ref = fromStreamKey(stream);
      return ref ? { ref, cursor } : [];
    });
    const refs = asked.map(({ ref }) => ref);
    const own = streamsOfMember(tx, this.caller.userId, refs);
    for (const { ref, cursor } of asked) {
      const log = logOf(ref, this.caller.userId);
      this.#drop(log);
      const isOwn = ref.kind === "user" || own.has(log);
      const { cursors, engine } = this.#hub;
      const [beforeFirst, head] = [engine.log.start(log) - 1, engine.log.head(log)];
      const position = cursor.length === 0 ? beforeFirst : cursors.read(cursor);
      if (!isOwn && !this.#mayRead(tx, ref)) this.#refuse(ref, "accessDenied");
      else if (position === null || position > head) this.#refuse(ref, "cursorInvalid");
      else if (position < beforeFirst) this.#refuse(ref, "cursorExpired");
      else {
        const subscription = { ref, log, position, isOwn };
        this.#subscriptions.set(log, subscription);
        if (position < head) {
          this.#behind[ref.kind].add(subscription);
          this.#isLive = false;
        }
      }
    }
  }

  #mayRead(tx: Transaction, { kind, id }: StreamRef): boolean {
    return (
      kind === "timeline" && tx.tables.timelines.has(id) && mayRead(tx, id, this.caller.userId)
    );
  }

  /** Whether the person may still read it; who no longer may is told so. */
  #isOpen({ ref, isOwn }: Subscription): boolean {
    if (isOwn || this.#hub.engine.look((tx) => this.#mayRead(tx, ref))) return true;
    this.#refuse(ref, "accessDenied");
    return false;
  }

  #chatExists(id: string): boolean {
    return this.#hub.engine.look((tx) => tx.tables.chats.has(id));
  }

  #unsubscribe(keys: readonly StreamKey[]): void {
    for (const key of keys) {
      const ref = fromStreamKey(key);
      if (!ref) continue;
      this.#drop(logOf(ref, this.caller.userId));
      // What was on its way went uncounted, and they may be back in the chat already.
      if (ref.kind === "timeline") this.#miscounted.add(ref.id);
    }
  }

  #drop(log: string): void {
    const subscription = this.#subscriptions.get(log);
    if (!subscription) return;
    this.#subscriptions.delete(log);
    this.#behind[subscription.ref.kind].delete(subscription);
  }

  #refuse(ref: StreamRef, problem: Problem): void {
    this.#drop(logOf(ref, this.caller.userId));
    const kind = { case: problem, value: {} } as const;
    this.#notes.push({ case: "error", value: { stream: toStreamKey(ref), kind } });
  }

  #watch(userIds: readonly Uuid[]): void {
    if (userIds.length > MAX_FOCUS) {
      const kind = { case: "presenceRejected", value: { maxUserIds: MAX_FOCUS } } as const;
      this.#notes.push({ case: "error", value: { kind } });
      return;
    }
    this.#focus.replace(userIds.map(idText).filter(Boolean));
  }

  /** Sends the next piece; false when nothing waits. */
  #sendNext(): boolean {
    const { timeline, chat, user } = this.#behind;
    const [next] = timeline.size > 0 ? timeline : chat;
    const [own] = user;
    const [note] = this.#notes;
    if (this.#focus.hasChanges) this.#sendPresences();
    else if (next) this.#sendBatch(next);
    else if (this.#miscounted.size > 0) this.#correctCounts();
    else if (own) this.#sendBatch(own);
    else if (this.#lost.length > 0) this.#denyLost();
    else if (note) {
      this.#notes.shift();
      this.#send(note);
    } else return false;
    return true;
  }

  #send(kind: Response): void {
    this.#outlet.send(toBinary(SyncResponseSchema, create(SyncResponseSchema, { kind })));
  }

  #sendPresences(): void {
    const { presences } = this.#hub;
    const updates = this.#focus.takeNews((ids) => presences.shownTo(this.caller.userId, ids));
    if (updates.length > 0) this.#send({ case: "presenceBatch", value: { updates } });
  }

  #sendBatch(subscription: Subscription): void {
    const { ref, log } = subscription;
    const { engine, cursors } = this.#hub;
    if (!this.#isOpen(subscription)) return;
    const isForMe = (event: LoggedEvent) => this.#isForMe(ref, event);
    const { events, position } = readBatch(engine.log, log, subscription.position, isForMe);
    subscription.position = position;
    if (position >= engine.log.head(log)) this.#behind[ref.kind].delete(subscription);
    if (events.length === 0) return;
    const { userId } = this.caller;
    if (!this.#isLive && events.some(({ event }) => isMessageOfAnother(event, userId))) {
      this.#miscounted.add(ref.id);
    }
    const told = this.#isLive ? events : events.map((event) => this.#withCountOfNow(event));
    const nextCursor = cursors.make(position);
    this.#send({ case: "batch", value: { stream: toStreamKey(ref), events: told, nextCursor } });
  }

  /** A late event may have counted fewer messages than the client knows of by now. */
  #withCountOfNow({ seq, event }: Batch["events"][number]): Batch["events"][number] {
    const change = event.kind.case === "user" ? event.kind.value.kind : undefined;
    if (change?.case !== "readStateUpdated") return { seq, event };
    const timelineId = idText(change.value.readState?.timelineId);
    const { userId } = this.caller;
    const readState = this.#hub.engine.look((tx) => readStateOf(tx, userId, timelineId));
    const kind = { case: "readStateUpdated", value: { ...change.value, readState } } as const;
    const value = { ...(event.kind.value as UserStreamEvent), kind };
    return { seq, event: { ...event, kind: { case: "user", value } } };
  }

  /** Who is back by now has been told so before, and would lose the chat again. */
  #denyLost(): void {
    const lost = this.#lost.splice(0);
    const own = this.#hub.engine.look((tx) => streamsOfMember(tx, this.caller.userId, lost));
    for (const ref of lost) {
      if (!own.has(streamKeyString(ref))) this.#refuse(ref, "accessDenied");
    }
  }

  #isForMe({ id }: StreamRef, { onlyFor, needs, event }: LoggedEvent): boolean {
    const { userId } = this.caller;
    if (onlyFor !== undefined && onlyFor !== userId) return false;
    if (this.#isOfGoneTopic(event)) return false;
    if (needs === undefined) return true;
    return this.#hub.engine.look((tx) => {
      const chat = tx.tables.chats.get(id);
      return chat !== undefined && rightsOf(tx, chat, userId).has(needs);
    });
  }

  /**
   * That a topic was deleted stands in each person's own stream. Who reads the forum's stream from an
   * earlier place has passed it there already, and would keep the topic for good.
   */
  #isOfGoneTopic({ kind }: SyncEvent): boolean {
    if (kind.case !== "chat" || kind.value.kind.case !== "topicCreated") return false;
    return !this.#chatExists(idText(kind.value.kind.value.topic?.id));
  }

  /** Writes what is unread by now into the person's own stream, behind the late messages. */
  #correctCounts(): void {
    const { userId } = this.caller;
    const timelines = [...this.#miscounted];
    this.#miscounted.clear();
    this.#hub.engine.transact((tx) => {
      for (const id of timelines) {
        const isMine = tx.tables.timelines.has(id) && isMember(tx, chatOfTimeline(tx, id), userId);
        if (isMine) tellReadState(tx, userId, id);
      }
    });
  }
}
