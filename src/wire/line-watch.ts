import { clamp } from "@/lib/clamp";

const LOOK_MS = 5000;
/** The service is asked for a sign of life when nothing came for so long. */
const QUIET_MS = 30_000;
/** The same where something was sent meanwhile: most of that is answered within moments. */
const UNANSWERED_MS = 2000;
/** So long a silence is a device that slept: nobody was there to ask. */
const SLEPT_MS = 60_000;
const ANSWER_MS = 8000;
/** After a sleep the line is most likely dead, and somebody is waiting. */
const ANSWER_AFTER_SLEEP_MS = 4000;

type WatchedLine = {
  /** Sends what a service answers at once, if it knows such questions, and calls back then. */
  ask(onAnswer: () => void): void;
  /** Nothing came back. */
  giveUp(): void;
};

/** What is known of the service behind all lines to it. */
export class ServiceHabits {
  /** Whether it answers questions: only then its silence says something. */
  answers = false;
  /** How long the last question was out, also in vain: on a slow line the next one gets twice as long. */
  waitedMs = 0;
}

/**
 * Finds out when an open connection is dead though nobody ended it, as after a sleep or in another
 * network: quiet → asked → given up, and back to quiet with whatever arrives. The first question comes at
 * once, to find out whether the service answers any.
 */
export class LineWatch {
  readonly #line: WatchedLine;
  readonly #service: ServiceHabits;
  readonly #interval = setInterval(() => this.look(), LOOK_MS);
  /** Whatever waited for the line goes before it. */
  readonly #firstQuestion = setTimeout(() =>
    this.#line.ask(() => {
      this.#service.answers = true;
    }),
  );
  #heardAt = Date.now();
  /** Something was sent since the last sign of life. */
  #isWaiting = false;
  #question: ReturnType<typeof setTimeout> | undefined;

  constructor(line: WatchedLine, service: ServiceHabits) {
    this.#line = line;
    this.#service = service;
  }

  sent(): void {
    this.#isWaiting = true;
  }

  heard(): void {
    this.#heardAt = Date.now();
    this.#isWaiting = false;
    clearTimeout(this.#question);
    this.#question = undefined;
  }

  look(): void {
    if (!this.#service.answers) return;
    // A clock that was set back tells nothing of how long it was quiet.
    const quietMs = Math.abs(Date.now() - this.#heardAt);
    if (this.#question !== undefined || quietMs < (this.#isWaiting ? UNANSWERED_MS : QUIET_MS))
      return;
    const leastMs = quietMs < SLEPT_MS ? ANSWER_MS : ANSWER_AFTER_SLEEP_MS;
    const answerMs = clamp(2 * this.#service.waitedMs, leastMs, QUIET_MS);
    const askedAt = Date.now();
    this.#question = setTimeout(() => {
      this.#service.waitedMs = answerMs;
      this.#line.giveUp();
    }, answerMs);
    this.#line.ask(() => {
      this.#service.waitedMs = Date.now() - askedAt;
    });
  }

  stop(): void {
    clearInterval(this.#interval);
    clearTimeout(this.#firstQuestion);
    clearTimeout(this.#question);
  }
}
