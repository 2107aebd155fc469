import { create, fromBinary, toBinary } from "@bufbuild/protobuf";
import type { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { type SyncEvent, SyncEventSchema } from "@proto/ulmera/v1/events/events_pb";
import type { Database } from "./database";
import { subjectOf } from "./event-subjects";
import type { Steps } from "./turns";

export const eventLogLayout = `
  CREATE TABLE events (
    stream TEXT, seq INTEGER, atMs INTEGER, onlyFor TEXT, needs INTEGER, about TEXT, body BLOB,
    PRIMARY KEY (stream, seq)
  ) WITHOUT ROWID;
  CREATE INDEX events_about ON events (stream, about) WHERE about IS NOT NULL;
`;

/** Who of a stream's readers gets an event; the others see a gap in `seq`. */
export type Audience = { onlyFor?: string; needs?: ChatPermission };
/** `size`: the bytes that the event takes when it is sent, with its records. */
export type LoggedEvent = Audience & { seq: number; size: number; event: SyncEvent };

type EventRow = { seq: number; onlyFor: string | null; needs: number | null; body: Uint8Array };

/** Read events that are kept at most until something changes. */
const KEPT = 1000;

/** Events that are forgotten in one step. */
const SOME = 1000;

/** An event for nobody keeps a place in the log whose content is gone. */
const NOBODY = "nobody";

/**
 * The durable events of every stream. Streams are named "user:", "chat:" or "timeline:" and an id.
 * The places of their last events are kept in memory: a page subscribes to thousands of streams at
 * every tab switch, and one with nothing new must cost a comparison.
 */
export class EventLog {
  readonly #database: Database;
  readonly #heads = new Map<string, number>();
  /** The first places of the streams that were trimmed. */
  readonly #starts = new Map<string, number>();
  readonly #told: (event: SyncEvent) => SyncEvent;
  /** What was read since the last change: a new event goes to everybody in the chat. */
  readonly #read = new Map<string, LoggedEvent>();

  /** `told` adds to a stored event what it names. */
  constructor(database: Database, told: (event: SyncEvent) => SyncEvent) {
    this.#database = database;
    this.#told = told;
    const rows = database.all<{ stream: string; start: number; head: number }>(
      "SELECT stream, MIN(seq) AS start, MAX(seq) AS head FROM events GROUP BY stream",
    );
    for (const { stream, start, head } of rows) {
      this.#heads.set(stream, head);
      if (start > 1) this.#starts.set(stream, start);
    }
  }

  /** The place of the last event; 0 for a stream that never had one. */
  head(stream: string): number {
    return this.#heads.get(stream) ?? 0;
  }

  /** The place of the first event that is kept. */
  start(stream: string): number {
    return this.#starts.get(stream) ?? 1;
  }

  /** Writes one event inside the running transaction; the caller tells the new place afterwards. */
  write(
    stream: string,
    seq: number,
    atMs: number,
    event: SyncEvent,
    { onlyFor, needs }: Audience,
  ): void {
    const body = toBinary(SyncEventSchema, event);
    this.#database.run(
      `INSERT INTO events (stream, seq, atMs, onlyFor, needs, about, body)
        VALUES (?, ?, ?, ?, ?, ?, ?)`,
      stream,
      seq,
      atMs,
      onlyFor ?? null,
      needs ?? null,
      subjectOf(event),
      body,
    );
  }

  /** After the commit: from now on the stream ends here. */
  moveHead(stream: string, seq: number): void {
    this.#heads.set(stream, seq);
  }

  read(stream: string, after: number, limit: number): LoggedEvent[] {
    return this.#database
      .all<EventRow>(
        "SELECT seq, onlyFor, needs, body FROM events WHERE stream = ? AND seq > ? ORDER BY seq LIMIT ?",
        stream,
        after,
        limit,
      )
      .map((row) => this.#toldOnce(stream, row));
  }

  /** The records have changed: what was read names them as they were. */
  recordsChanged(): void {
    this.#read.clear();
  }

  #toldOnce(stream: string, { seq, onlyFor, needs, body }: EventRow): LoggedEvent {
    const key = `${stream} ${seq}`;
    const known = this.#read.get(key);
    if (known) return known;
    const event = this.#told(fromBinary(SyncEventSchema, body));
    const logged = {
      seq,
      onlyFor: onlyFor ?? undefined,
      needs: needs ?? undefined,
      size: toBinary(SyncEventSchema, event).length,
      event,
    };
    if (this.#read.size >= KEPT) this.#read.clear();
    this.#read.set(key, logged);
    return logged;
  }

  /** Changes what the stream tells of a subject from now on; null takes the event away. */
  revise(stream: string, about: string, revised: (event: SyncEvent) => SyncEvent | null): void {
    const rows = this.#database.all<EventRow>(
      "SELECT seq, body FROM events WHERE stream = ? AND about = ?",
      stream,
      about,
    );
    for (const { seq, body } of rows) {
      const before = fromBinary(SyncEventSchema, body);
      const event = revised(before);
      if (event === before) continue;
      const [change, ...values] = event
        ? (["body = ?", toBinary(SyncEventSchema, event)] as const)
        : (["onlyFor = ?, about = NULL, body = x''", NOBODY] as const);
      const sql = `UPDATE events SET ${change} WHERE stream = ? AND seq = ?`;
      this.#database.run(sql, ...values, stream, seq);
    }
  }

  /** Forgets a stream that nobody may read any more. */
  drop(stream: string): void {
    this.#database.run("DELETE FROM events WHERE stream = ?", stream);
  }

  /**
   * Forgets the events from before a moment, some at a time; the last one of each stream stays and keeps
   * its place. Who has read less of a stream finds their cursor expired and begins with its state.
   */
  *forgetBefore(atMs: number): Steps {
    for (const stream of [...this.#heads.keys()]) {
      while (this.#forgetSome(stream, atMs) === SOME) yield;
      yield;
    }
  }

  #forgetSome(stream: string, atMs: number): number {
    const forgotten = this.#database.run(
      `DELETE FROM events WHERE stream = ?1 AND atMs < ?2 AND seq < ?3
        AND seq IN (SELECT seq FROM events WHERE stream = ?1 ORDER BY seq LIMIT ${SOME})`,
      stream,
      atMs,
      this.head(stream),
    );
    if (forgotten > 0) {
      const [first] = this.#database.all<{ seq: number }>(
        "SELECT seq FROM events WHERE stream = ? ORDER BY seq LIMIT 1",
        stream,
      );
      if (first) this.#starts.set(stream, first.seq);
    }
    return forgotten;
  }

  /** Forgets a stream's events: places from before lead nowhere. Only tests do that. */
  trim(stream: string): void {
    const start = this.head(stream) + 2;
    this.#database.run("DELETE FROM events WHERE stream = ?", stream);
    this.write(stream, start, 0, create(SyncEventSchema), { onlyFor: NOBODY });
    this.#starts.set(stream, start);
    this.moveHead(stream, start);
  }
}
