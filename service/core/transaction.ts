import { create, type MessageInitShape } from "@bufbuild/protobuf";
import type { Activity } from "@proto/ulmera/v1/domain/activity_pb";
import type { Notification } from "@proto/ulmera/v1/domain/notification_pb";
import type { EphemeralEventSchema } from "@proto/ulmera/v1/events/ephemeral_pb";
import {
  type ChatStreamEventSchema,
  type SyncEvent,
  SyncEventSchema,
  type TimelineStreamEventSchema,
  type UserStreamEventSchema,
} from "@proto/ulmera/v1/events/events_pb";
import type { StreamRef } from "@/wire/ids";
import { chatStream, streamKeyString, timelineStream } from "@/wire/ids";
import type { Tables } from "../records/tables";
import type { Database } from "./database";
import type { Audience, EventLog } from "./event-log";
import { type IdSource, idOf } from "./ids";
import type { Limits } from "./limits";

type UserEvent = NonNullable<MessageInitShape<typeof UserStreamEventSchema>["kind"]>;
type ChatEvent = NonNullable<MessageInitShape<typeof ChatStreamEventSchema>["kind"]>;
type TimelineEvent = NonNullable<MessageInitShape<typeof TimelineStreamEventSchema>["kind"]>;
type StreamEvent = NonNullable<MessageInitShape<typeof SyncEventSchema>["kind"]>;
type Ephemeral = MessageInitShape<typeof EphemeralEventSchema>;

/** Who is connected right now. */
export type LiveView = {
  isConnected(userId: string): boolean;
  /** Whether one of the user's connections gets the events of the timeline. */
  follows(userId: string, timelineId: string): boolean;
};

/** Those who get something that is sent once and never stored. */
export type EphemeralTo =
  { userId: string } | { followersOf: string; except?: string } | { everybody: true };

/** What the connections have to hear of once a transaction is durable. */
export type Outcome = {
  /** Streams with new events, and streams that are gone: who still reads those has to hear of it. */
  grown: string[];
  /** Streams that a person may no longer read. */
  lost: { userId: string; streams: StreamRef[] }[];
  ephemeral: { to: EphemeralTo; event: Ephemeral }[];
  /** What people do right now. It counts as long as they are there. */
  activities: { userId: string; activities: Activity[] }[];
  /** People whose presence may look different now. */
  presence: string[];
  endedSessions: string[];
  /** What people who are away want to get by mail. */
  notices: { userId: string; notification: Notification }[];
  /** People who were taken out of a call. */
  cutOff: { callId: string; userId: string }[];
  /** What else is to be done outside of the data. */
  afterwards: (() => void)[];
};

/** Deliveries go timeline first, then chat, then user: the client counts on it. */
const order = ["timeline", "chat", "user"] as const;

/**
 * The work of one call: it reads and writes records and notes the events to send. Records and
 * events become durable together, before anything is answered or sent.
 */
export class Transaction {
  readonly outcome: Outcome = {
    grown: [],
    lost: [],
    ephemeral: [],
    activities: [],
    presence: [],
    endedSessions: [],
    notices: [],
    cutOff: [],
    afterwards: [],
  };
  readonly #log: EventLog;
  readonly #ids: IdSource;
  readonly #events: Record<
    (typeof order)[number],
    { stream: string; kind: StreamEvent; audience: Audience }[]
  > = { timeline: [], chat: [], user: [] };
  readonly #heads = new Map<string, number>();
  readonly #gone: string[] = [];
  readonly #last = new Map<string, () => void>();

  constructor(
    readonly database: Database,
    readonly tables: Tables,
    /** One time for everything that the call does, in epoch milliseconds. */
    readonly now: number,
    readonly live: LiveView,
    readonly limits: Limits,
    log: EventLog,
    ids: IdSource,
  ) {
    this.#log = log;
    this.#ids = ids;
  }

  newId(): string {
    return this.#ids.next(this.now);
  }

  /** An event for the readers of a timeline. The records that it names are added when it's read. */
  toTimeline(timelineId: string, kind: TimelineEvent, audience: Audience = {}): void {
    this.#events.timeline.push({
      stream: timelineLog(timelineId),
      kind: { case: "timeline", value: { timelineId: idOf(timelineId), kind } },
      audience,
    });
  }

  /** An event for the members of a chat. */
  toChat(chatId: string, kind: ChatEvent, audience: Audience = {}): void {
    this.#events.chat.push({
      stream: streamKeyString(chatStream(chatId)),
      kind: { case: "chat", value: { chatId: idOf(chatId), kind } },
      audience,
    });
  }

  /** An event for one person, on all devices. */
  toUser(userId: string, kind: UserEvent): void {
    this.#events.user.push({
      stream: userLog(userId),
      kind: { case: "user", value: { kind } },
      audience: {},
    });
  }

  /**
   * Changes what a stream has told of a message, a linked page or a notification: who reads it later
   * gets the new event in place of the old one, or none for null.
   */
  retell(log: string, about: string, change: (event: SyncEvent) => StreamEvent | null): void {
    this.#log.revise(log, about, (event) => {
      const kind = change(event);
      return kind === event.kind ? event : kind && create(SyncEventSchema, { kind });
    });
  }

  /** Forgets the streams of a chat that is gone. */
  forgetStreams(streams: readonly StreamRef[]): void {
    for (const stream of streams.map(streamKeyString)) {
      this.#log.drop(stream);
      this.#gone.push(stream);
    }
  }

  /**
   * Work for the end of the call, when all records are as they stay: a count that every message of the
   * call would change. Work of one name is done once.
   */
  atEnd(name: string, work: () => void): void {
    this.#last.set(name, work);
  }

  /** Writes the noted events; the last step before the commit. */
  writeEvents(): void {
    for (const work of this.#last.values()) work();
    for (const part of order) {
      for (const { stream, kind, audience } of this.#events[part]) {
        const event = create(SyncEventSchema, { kind });
        const seq = (this.#heads.get(stream) ?? this.#log.head(stream)) + 1;
        this.#log.write(stream, seq, this.now, event, audience);
        this.#heads.set(stream, seq);
      }
    }
  }

  /** After the commit: makes the events visible to the connections. */
  publish(): Outcome {
    for (const [stream, seq] of this.#heads) this.#log.moveHead(stream, seq);
    this.outcome.grown = [...this.#heads.keys(), ...this.#gone];
    return this.outcome;
  }
}

/** The name of a person's own stream in the log; on the wire it has no id. */
export const userLog = (userId: string): string => `user:${userId}`;

export const timelineLog = (timelineId: string): string =>
  streamKeyString(timelineStream(timelineId));
