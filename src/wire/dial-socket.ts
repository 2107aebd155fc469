import { closeSocket, type SocketFactory, type WireSocket } from "./wire-socket";

type DialHooks = {
  onOpen(): void;
  /** Called once: the real socket dropped, the dial was aborted, or the owner closed. */
  onClose(): void;
};

/**
 * A socket whose connection is made later: waiting → dialling → open → closed. Its owner uses it
 * like a WebSocket from the start; the supervisor decides when to dial.
 */
export class DialSocket implements WireSocket {
  binaryType = "arraybuffer";
  onopen: ((event: object) => void) | null = null;
  onmessage: ((event: object) => void) | null = null;
  onclose: ((event: object) => void) | null = null;
  onerror: ((event: object) => void) | null = null;

  readonly #hooks: DialHooks;
  #real: WireSocket | null = null;
  #isOpened = false;
  #isClosed = false;

  constructor(hooks: DialHooks) {
    this.#hooks = hooks;
  }

  get protocol(): string | undefined {
    return this.#real ? this.#real.protocol : "";
  }

  get hasReal(): boolean {
    return this.#real !== null;
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  send(data: Uint8Array<ArrayBuffer>): void {
    this.#real?.send(data);
  }

  close(code = 1000, reason = ""): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    if (this.#real) closeSocket(this.#real, code, reason);
    this.#hooks.onClose();
  }

  dial(url: string, createSocket: SocketFactory): void {
    const real = createSocket(url);
    this.#real = real;
    real.binaryType = this.binaryType;
    real.onmessage = (event: object) => this.onmessage?.(event);
    real.onopen = (event: object) => {
      if (this.#isClosed) return;
      this.#isOpened = true;
      this.#hooks.onOpen();
      this.onopen?.(event);
    };
    // An error always ends the connection, and some sockets report their close much later.
    real.onerror = (event: object) => this.#dropped(event);
    real.onclose = (event: object) => this.#dropped(event);
  }

  /** Gives up a dial that takes too long: for the owner it is a connection that failed. */
  abortDial(): void {
    if (!this.#real || this.#isOpened) return;
    const real = this.#real;
    this.#dropped({});
    closeSocket(real, 1000, "");
  }

  #dropped(event: object): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#hooks.onClose();
    this.onclose?.(event);
  }
}
