import { DEFAULT_INITIAL_WINDOW } from "./frames";

/**
 * The sending half of a stream's flow control. A message goes out whole while the credit is above
 * 0, so the credit may fall below zero; the others wait in order.
 */
export class CreditedSender {
  readonly #write: (message: Uint8Array) => void;
  #queue: Uint8Array[] = [];
  #credit: number;
  queuedBytes = 0;

  constructor(write: (message: Uint8Array) => void, credit = DEFAULT_INITIAL_WINDOW) {
    this.#write = write;
    this.#credit = credit;
  }

  get credit(): number {
    return this.#credit;
  }

  get isIdle(): boolean {
    return this.#queue.length === 0;
  }

  send(message: Uint8Array): void {
    this.#queue.push(message);
    this.queuedBytes += message.length;
    this.#flush();
  }

  grant(bytes: number): void {
    this.#credit += bytes;
    this.#flush();
  }

  /** Forgets what waits. */
  clear(): void {
    this.#queue = [];
    this.queuedBytes = 0;
  }

  #flush(): void {
    while (this.#credit > 0) {
      const message = this.#queue.shift();
      if (!message) return;
      this.queuedBytes -= message.length;
      this.#credit -= message.length;
      this.#write(message);
    }
  }
}

/** The receiving half: returns credit for what was read, in lumps of at least half a window. */
export class CreditReturner {
  readonly #grant: (bytes: number) => void;
  readonly #threshold: number;
  #pending = 0;

  constructor(grant: (bytes: number) => void, window = DEFAULT_INITIAL_WINDOW) {
    this.#grant = grant;
    this.#threshold = Math.max(1, Math.floor(window / 2));
  }

  read(bytes: number): void {
    this.#pending += bytes;
    if (this.#pending < this.#threshold) return;
    const lump = this.#pending;
    this.#pending = 0;
    this.#grant(lump);
  }
}
