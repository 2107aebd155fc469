import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { WebSocket } from "ws";
import { randomUuid, uuidToString } from "@/schema/ids";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { createHeadlessClient, type HeadlessClient } from "../../boot/headless-client";
import { FakeLocks } from "../../tabs/testing/fake-locks";

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** A line on which everything takes its time, each way. */
class SlowSocket extends WebSocket {
  constructor(
    url: string,
    readonly delayMs: number,
  ) {
    super(url, WSRPC_SUBPROTOCOL);
  }

  override send(data: Uint8Array): void {
    setTimeout(() => super.send(data), this.delayMs);
  }

  override close(code?: number, reason?: string): void {
    setTimeout(() => super.close(code, reason), this.delayMs);
  }

  override emit(name: string, ...args: unknown[]): boolean {
    if (name !== "message") return super.emit(name, ...args);
    return Boolean(setTimeout(() => super.emit(name, ...args), this.delayMs));
  }
}

/** What the tabs of a person's browser have in common. They may use several. */
export class Browser<User extends { id: string }> {
  readonly id = randomUuid();
  readonly locks = new FakeLocks();

  constructor(
    readonly user: User,
    readonly token: string,
    /** The service's own address, with "http". */
    readonly serviceUrl: string,
  ) {}
}

/** A tab with some chats on screen. It can be closed and opened again. */
export class TestTab<User extends { id: string }> {
  /** The random ids of its messages by timeline, in the order in which they were written. */
  readonly sent = new Map<string, string[]>();
  client: HeadlessClient;
  /** Called whenever the tab begins to work with a new client. */
  onOpened = () => {};
  /** The old page is gone, and nobody can do anything in the new one yet. */
  isReloading = false;
  #token: string;
  #onRenewed = (_userId: string) => {};

  constructor(
    readonly browser: Browser<User>,
    readonly chats: readonly Chat[],
    /** How long its messages are on their way. */
    readonly delayMs: number,
  ) {
    this.#token = browser.token;
    this.client = this.#open();
  }

  get user(): User {
    return this.browser.user;
  }

  #open(): HeadlessClient {
    const { id, locks, serviceUrl } = this.browser;
    const tabId = randomUuid();
    return createHeadlessClient({
      url: `${serviceUrl.replace("http", "ws")}ws`,
      auth: {
        getToken: () => this.#token,
        refresh: async () => false,
        onChange: (listener) => {
          this.#onRenewed = listener;
          return () => {};
        },
      },
      // As after a sleep: a new token takes a moment.
      onAuthLost: () => void setTimeout(() => this.#renewToken(), 100),
      createSocket: (url) => new SlowSocket(url, this.delayMs),
      offlineCache: { selfId: id, keys: { getRawKey: async () => new Uint8Array(32) } },
      multitab: { namespace: id, coordinator: { tabId, locks: locks.of(tabId) } },
    });
  }

  async start(): Promise<void> {
    const { client } = this;
    this.onOpened();
    await client.start();
    await Promise.all(this.chats.map((chat) => this.#show(client, chat)));
  }

  /** Does as a screen does: tries again until the chat is there. */
  async #show(client: HeadlessClient, { id, timelineId }: Chat): Promise<void> {
    client.chats.show(uuidToString(id) as string).catch(() => {});
    while (client === this.client) {
      try {
        await client.openChat(uuidToString(id) as string);
        await client.timeline.open(uuidToString(timelineId) as string);
        return;
      } catch {
        await wait(100);
      }
    }
  }

  async reload(): Promise<void> {
    if (this.isReloading) return;
    this.isReloading = true;
    await this.client.stop();
    // No page is there again at once: by then lies on the disk what the old one was just writing.
    await wait(50);
    this.client = this.#open();
    this.isReloading = false;
    await this.start();
  }

  /** Seems to hang, so that another tab takes the work over. */
  loseRole(): Promise<unknown> {
    const { id, locks } = this.browser;
    return locks.of("another tab").request(`${id}:master`, { steal: true }, () => wait(50));
  }

  expireToken(): void {
    this.#token = "expired";
  }

  #renewToken(): void {
    this.#token = this.browser.token;
    this.#onRenewed(this.user.id);
  }
}
