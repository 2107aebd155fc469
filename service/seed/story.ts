import { hourMs, minuteMs } from "@/lib/durations";
import type { Clock } from "../core/clock";

/** Everything that is told by minutes has happened within this time. */
const TODAY_MS = 4 * hourMs;
/** When the people of the story come to the service, in days ago. */
const BEGINNING = 45;

/**
 * What has happened by now, each thing at its time. Chats are told one after the other, but their
 * steps are played in the order of time: ids rise with it. Until the end the service's clock shows
 * the time of the story.
 */
export class Story {
  readonly #clock: Clock;
  readonly #steps: { time: number; work: () => unknown }[] = [];
  readonly now: number;
  #ahead = 0;

  constructor(clock: Clock) {
    this.#clock = clock;
    this.now = clock.now();
    this.#moveTo(this.day(BEGINNING, "09:00"));
  }

  /** Plans something for its time. */
  at(time: number, work: () => unknown): void {
    this.#steps.push({ time, work });
  }

  /** `day(2, "18:40")` by the clocks of this machine; always before everything told by minutes. */
  readonly day = (daysAgo: number, clockTime: string): number => {
    const [hours = 0, minutes = 0] = clockTime.split(":").map(Number);
    const date = new Date(this.now - TODAY_MS);
    date.setDate(date.getDate() - daysAgo);
    return date.setHours(hours, minutes, 0, 0);
  };

  readonly ago = (minutes: number): number => this.now - minutes * minuteMs;

  async play(): Promise<void> {
    for (const { time, work } of this.#steps.sort((a, b) => a.time - b.time)) {
      this.#moveTo(time);
      await work();
    }
    this.#clock.advance(-this.#ahead);
  }

  #moveTo(time: number): void {
    const ms = time - this.#clock.now();
    this.#clock.advance(ms);
    this.#ahead += ms;
  }
}
