import { doublingDelay, spreadDelay } from "@/lib/back-off";
import { ValueStore } from "@/lib/store/value-store";
import { DialSocket } from "./dial-socket";
import { DialPhase } from "./phases";
import { createWebSocket, type SocketFactory, type WireSocket } from "./wire-socket";

export type SupervisorOptions = {
  initialMs?: number;
  maxMs?: number;
  dialTimeoutMs?: number;
  createSocket?: SocketFactory;
};

/** A connection that was open for so long is dialled again at once when it drops. */
const STABLE_AFTER_MS = 10_000;

/**
 * Decides when the client's socket is really dialled. The transport asks for a socket whenever it
 * has none and gets one at once; behind it the phase goes
 *
 *   idle → dialing (at once after `enable` or a stable connection) → connected
 *        → waiting (otherwise, longer with every dial) → dialing
 *
 * A socket that closes changes no phase; the request for the next one, which follows, does.
 */
export class SocketSupervisor {
  readonly phase = new ValueStore<DialPhase>(DialPhase.Idle);
  /** Epoch milliseconds of the next dial, while one is waited for. */
  readonly nextRetryAt = new ValueStore<number | null>(null);

  readonly #options: Required<SupervisorOptions>;
  #isEnabled = false;
  /** Dials since `enable` or the last stable connection. */
  #attempt = 0;
  #url = "";
  #socket: DialSocket | null = null;
  /** Never, until the current socket opens. */
  #openedAt = Number.POSITIVE_INFINITY;
  /** The wait for the next dial, or the limit of the running one. */
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: SupervisorOptions = {}) {
    this.#options = {
      initialMs: options.initialMs ?? 1500,
      maxMs: options.maxMs ?? 60_000,
      dialTimeoutMs: options.dialTimeoutMs ?? 10_000,
      createSocket: options.createSocket ?? createWebSocket,
    };
  }

  createSocket(url: string): WireSocket {
    const socket = new DialSocket({
      onOpen: () => this.#opened(),
      onClose: () => this.#closed(),
    });
    this.#stopTimer();
    this.#url = url;
    this.#socket = socket;
    this.#openedAt = Number.POSITIVE_INFINITY;
    if (this.#isEnabled) this.#schedule();
    else this.phase.set(DialPhase.Idle);
    return socket;
  }

  enable(): void {
    if (this.#isEnabled) return;
    this.#isEnabled = true;
    this.#attempt = 0;
    this.#schedule();
  }

  /** Dials no more. A connection that is there, or being made, stays until it drops. */
  disable(): void {
    this.#isEnabled = false;
    if (this.#socket?.hasReal && !this.#socket.isClosed) return;
    this.#stopTimer();
    this.phase.set(DialPhase.Idle);
  }

  /** Ends a wait. The next one is longer all the same. */
  retryNow(): void {
    if (this.#isEnabled && this.phase.get() === DialPhase.Waiting) this.#dial();
  }

  get #canDial(): boolean {
    const socket = this.#socket;
    return this.#isEnabled && socket !== null && !socket.isClosed && !socket.hasReal;
  }

  #schedule(): void {
    if (!this.#canDial) return;
    const delay = this.#delay();
    if (delay === 0) {
      this.#dial();
      return;
    }
    this.#timer = setTimeout(() => this.#dial(), delay);
    this.nextRetryAt.set(Date.now() + delay);
    this.phase.set(DialPhase.Waiting);
  }

  #delay(): number {
    if (this.#attempt === 0) return 0;
    const { initialMs, maxMs } = this.#options;
    const delay = spreadDelay(doublingDelay(this.#attempt - 1, initialMs, maxMs), 0.5, 1.25);
    return Math.floor(Math.min(maxMs, delay));
  }

  #dial(): void {
    const socket = this.#socket;
    if (!this.#canDial || !socket) return;
    this.#stopTimer();
    this.#attempt++;
    this.phase.set(DialPhase.Dialing);
    this.#timer = setTimeout(() => socket.abortDial(), this.#options.dialTimeoutMs);
    socket.dial(this.#url, this.#options.createSocket);
  }

  #opened(): void {
    this.#stopTimer();
    this.#openedAt = Date.now();
    this.phase.set(DialPhase.Connected);
  }

  #closed(): void {
    this.#stopTimer();
    if (Date.now() - this.#openedAt >= STABLE_AFTER_MS) this.#attempt = 0;
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.nextRetryAt.set(null);
  }
}
