import { crc32 } from "node:zlib";
import { openTables, recordLayout, type Tables } from "../records/tables";
import { toldEvent } from "../records/told-event";
import type { Clock } from "./clock";
import { Database } from "./database";
import { EventLog, eventLogLayout } from "./event-log";
import { IdSource } from "./ids";
import { type Limits, usualLimits } from "./limits";
import { type LiveView, type Outcome, Transaction } from "./transaction";
import { Turns } from "./turns";

/** The open connections: asked while a call works, told when its events are durable. */
export type Hub = LiveView & { deliver(outcome: Outcome): void };

const noConnections: Hub = { isConnected: () => false, follows: () => false, deliver() {} };

/**
 * Tables that hold no records of the schema. `marks`: how far a person has read a timeline.
 * `mentions`: whom a message concerns. `views`: who has seen a post. `sent`: what was made for a random
 * id, messages or a scheduled one, so that a repeated request makes nothing new. `values`: single values
 * of the service itself.
 */
const plainLayout = `
  CREATE TABLE marks (user TEXT, timeline TEXT, lastRead INTEGER, PRIMARY KEY (user, timeline))
    WITHOUT ROWID;
  CREATE INDEX marks_of_timeline ON marks (timeline, lastRead);
  CREATE TABLE mentions (user TEXT, timeline TEXT, message INTEGER,
    PRIMARY KEY (user, timeline, message)) WITHOUT ROWID;
  CREATE TABLE views (timeline TEXT, message INTEGER, user TEXT,
    PRIMARY KEY (timeline, message, user)) WITHOUT ROWID;
  CREATE TABLE sent (sender TEXT, randomId TEXT, timeline TEXT, messages TEXT, scheduled TEXT,
    PRIMARY KEY (sender, randomId)) WITHOUT ROWID;
  CREATE INDEX sent_scheduled ON sent (scheduled);
  CREATE TABLE "values" (name TEXT PRIMARY KEY, value) WITHOUT ROWID;
`;

/**
 * There are no migrations: a directory of another layout is emptied at the start. A changed table
 * makes another layout by itself; raise this number when stored records mean something else.
 */
const MEANING = 1;

/** Storage and the one way to change it. */
export class Engine {
  readonly database: Database;
  readonly tables: Tables;
  readonly log: EventLog;
  readonly turns = new Turns();
  /** The directory held nothing, or nothing of this layout: it wants to be seeded. */
  readonly isNew: boolean;
  readonly #ids = new IdSource();
  hub: Hub = noConnections;
  limits: Limits = usualLimits;
  /** Speaks to whoever runs the service and tries it out; tests run in silence. */
  print: (line: string) => void = () => {};
  /** Mails what happened to those who are away. */
  sendNotices: (notices: Outcome["notices"]) => void = () => {};
  /** Ends the sound and pictures of those who were taken out of a call. */
  cutOff: (people: Outcome["cutOff"]) => void = () => {};
  /** Hears of every change of the data: due times may have moved. */
  onCommit: () => void = () => {};

  /** `layouts`: the statements of further tables that other parts of the service keep. */
  constructor(
    folder: string,
    readonly clock: Clock,
    layouts: readonly string[] = [],
  ) {
    this.database = new Database(folder);
    const stored = this.database.one<{ user_version: number }>("PRAGMA user_version")?.user_version;
    const statements = [recordLayout, eventLogLayout, plainLayout, ...layouts];
    const layout = crc32([MEANING, ...statements].join("\n")) >>> 1;
    this.isNew = stored !== layout;
    if (this.isNew) {
      if (stored) console.log("The stored data is of another version of Ulmera and is deleted.");
      this.database.reset(statements, layout);
    }
    this.tables = openTables(this.database);
    this.log = new EventLog(this.database, (event) => toldEvent(this.tables, event));
  }

  /**
   * Does the work of one call. When it returns, everything is durable and the events are on their
   * way; when the work throws, nothing has happened.
   */
  transact<T>(work: (tx: Transaction) => T): T {
    const tx = this.#newTransaction();
    this.log.recordsChanged();
    const result = this.database.transaction(() => {
      const made = work(tx);
      tx.writeEvents();
      return made;
    });
    const outcome = tx.publish();
    // It is done, so nothing that goes wrong from here may look like a failure of the call.
    const steps = [
      () => this.hub.deliver(outcome),
      () => this.sendNotices(outcome.notices),
      () => this.cutOff(outcome.cutOff),
      ...outcome.afterwards,
      this.onCommit,
    ];
    for (const tell of steps) {
      try {
        tell();
      } catch (error) {
        console.error(error);
      }
    }
    return result;
  }

  /**
   * Lets a new directory be filled, without waiting for the disk at every step. Should the process
   * die meanwhile, the next start finds the directory new again.
   */
  async fill(work: () => Promise<void>): Promise<void> {
    const { database } = this;
    const layout = database.one<{ user_version: number }>("PRAGMA user_version")?.user_version;
    database.exec("PRAGMA user_version = 0; PRAGMA synchronous = OFF");
    await work();
    database.exec(`PRAGMA synchronous = FULL; PRAGMA user_version = ${layout}`);
    database.exec("PRAGMA wal_checkpoint(TRUNCATE)");
  }

  /** Looks at the data outside of a call. Nothing interleaves, so all of it is of one moment. */
  look<T>(at: (tx: Transaction) => T): T {
    return at(this.#newTransaction());
  }

  close(): void {
    this.turns.stop();
    this.database.close();
  }

  #newTransaction(): Transaction {
    const { database, tables, clock, hub, limits, log } = this;
    return new Transaction(database, tables, clock.now(), hub, limits, log, this.#ids);
  }
}
