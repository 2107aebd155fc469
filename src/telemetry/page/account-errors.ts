import { dayMs } from "@/lib/durations";
import { errorClientDefaults } from "../errors/defaults";
import { type BrowserErrorClient, createBrowserErrorClient } from "../outbox/browser-error-client";
import type { TabErrorOutboxNames } from "../outbox/tab-names";

type Options = {
  /** Where the collector takes error reports. */
  readonly url: string;
  readonly resource: Record<string, string>;
  readonly clean: (text: string) => string;
  /** Null where reports can only wait in memory. */
  readonly names: TabErrorOutboxNames | null;
  /** Told of whatever gets lost. */
  readonly lose: () => void;
};

/** What the page does around the change to another account. */
type Change = {
  /** Its last events still belong to who leaves. */
  readonly leave: () => void;
  /** The new client stands, and knows nothing yet. */
  readonly enter: () => void;
};

/** An error client that sends what a closed tab has left. */
type Adopted = {
  readonly name: string;
  readonly client: BrowserErrorClient;
  close(deleteIt: boolean): Promise<void>;
};

/** How often an adopted outbox is asked whether all of it was sent. */
const lookAgainMs = 10_000;
const discardAfterMs = 2000;

/**
 * The error clients of whoever is signed in: the page's own, and those that send what closed tabs of the
 * same account have left. Another account gets new ones, and what the last one hasn't sent goes.
 */
export class AccountErrors {
  readonly #options: Options;
  readonly #inUse = new Set<string>();
  /** What goes on behind an account's back: the end waits for all of it. */
  readonly #recoveries = new Set<Promise<void>>();
  readonly #cleanups = new Set<Promise<void>>();
  #isClosed = false;
  #account: string | null = null;
  #outbox: string | undefined;
  #client: BrowserErrorClient;
  #adopted: Adopted[] = [];

  constructor(options: Options) {
    this.#options = options;
    this.#outbox = options.names?.initialName;
    this.#client = this.#makeClient(this.#outbox);
  }

  get account(): string | null {
    return this.#account;
  }

  get client(): BrowserErrorClient {
    return this.#client;
  }

  async setAccount(account: string | null, { leave, enter }: Change): Promise<void> {
    const { names } = this.#options;
    const outbox = names?.select(account);
    if (account !== this.#account) {
      const retired = { client: this.#client, outbox: this.#outbox, adopted: this.#adopted };
      this.#adopted = [];
      leave();
      retired.client.dispose();
      const wasNobodys = this.#account === null;
      this.#account = account;
      this.#outbox = outbox;
      this.#client = this.#makeClient(outbox);
      enter();
      // What broke before somebody signed in is theirs to send.
      const heir = wasNobodys ? this.#client.outbox : undefined;
      await keep(
        this.#cleanups,
        this.#discard(retired.client, retired.outbox, retired.adopted, heir),
      );
    } else {
      await names?.cleanup(this.#inUse);
    }
    if (account === null || account !== this.#account || this.#isClosed) return;
    await keep(this.#recoveries, this.#adopt(account));
  }

  async flush(): Promise<void> {
    const clients = [this.#client, ...this.#adopted.map(({ client }) => client)];
    await Promise.allSettled(clients.map((client) => client.flush()));
  }

  /** From now on nothing is adopted any more; what is on its way arrives first. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await Promise.allSettled(this.#recoveries);
  }

  async shutdown(): Promise<void> {
    await Promise.allSettled([
      ...this.#cleanups,
      this.#client.shutdown(),
      this.#closeAdopted(this.#adopted, false),
    ]);
    await this.#options.names?.close();
  }

  #makeClient(outbox: string | undefined): BrowserErrorClient {
    const { url, resource, clean, lose } = this.#options;
    if (outbox) this.#inUse.add(outbox);
    return createBrowserErrorClient({
      ...errorClientDefaults(clean),
      url,
      resource,
      rateLimit: { burst: 30, perSecond: 5 },
      onDiagnostic: lose,
      ...(outbox
        ? {
            outbox: {
              name: outbox,
              maxEntries: 200,
              maxBytes: 10 * 1024 * 1024,
              maxAgeMs: dayMs,
            },
          }
        : { batch: { maxExportBatchSize: 1, maxQueueSize: 256, scheduledDelayMillis: 1000 } }),
    });
  }

  /** What an account hasn't sent is nobody else's to send. */
  async #discard(
    client: BrowserErrorClient,
    outbox: string | undefined,
    adopted: readonly Adopted[],
    heir: BrowserErrorClient["outbox"],
  ): Promise<void> {
    if (heir) await this.#tried(client.outbox?.moveTo(heir));
    // Just then the app reads from the same disk what its first screen shows.
    if (!this.#isClosed) await new Promise((resolve) => setTimeout(resolve, discardAfterMs));
    await this.#closeAdopted(adopted, true);
    await this.#tried(client.outbox?.clear());
    await this.#tried(client.shutdown());
    if (outbox) this.#inUse.delete(outbox);
    await this.#options.names?.cleanup(this.#inUse);
  }

  /** Sends what closed tabs of the account have left. */
  async #adopt(account: string): Promise<void> {
    const current = this.#client;
    for (const { name, close } of (await this.#options.names?.recover(account)) ?? []) {
      if (this.#isClosed || current !== this.#client) {
        await close(false);
        continue;
      }
      try {
        const adopted = { name, close, client: this.#makeClient(name) };
        this.#adopted.push(adopted);
        void this.#endOnceEmpty(adopted);
      } catch {
        this.#options.lose();
        this.#inUse.delete(name);
        await close(false);
      }
    }
  }

  /** Nobody comes back to the outbox of a closed tab: with its last report it goes. */
  async #endOnceEmpty(adopted: Adopted): Promise<void> {
    for (;;) {
      const stats = await adopted.client.outbox?.stats().catch(() => null);
      if (!stats || !this.#adopted.includes(adopted)) return;
      if (stats.entries === 0) break;
      await new Promise((resolve) => setTimeout(resolve, lookAgainMs));
    }
    this.#adopted = this.#adopted.filter((other) => other !== adopted);
    await keep(this.#cleanups, this.#closeAdopted([adopted], true));
  }

  async #closeAdopted(adopted: readonly Adopted[], deleteThem: boolean): Promise<void> {
    await Promise.all(
      adopted.map(async ({ name, client, close }) => {
        client.dispose();
        if (deleteThem) await this.#tried(client.outbox?.clear());
        await this.#tried(client.shutdown());
        this.#inUse.delete(name);
        await close(deleteThem);
      }),
    );
  }

  async #tried(work: Promise<void> | undefined): Promise<void> {
    try {
      await work;
    } catch {
      this.#options.lose();
    }
  }
}

async function keep(running: Set<Promise<void>>, work: Promise<void>): Promise<void> {
  running.add(work);
  await work.finally(() => running.delete(work));
}
