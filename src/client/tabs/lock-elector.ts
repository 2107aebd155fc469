import { TabRole } from "@/wire/phases";
import { ElectionKind, type ElectionMessage, type Elector, type TabStanding } from "./tab-standing";

export type NamedLocks = Pick<LockManager, "request" | "query">;

export type LockElectorOptions = {
  tabId: string;
  standing: TabStanding;
  locks: NamedLocks;
  /** The master holds it. */
  lockName: string;
  channel: BroadcastChannel;
  startedAt: number;
  /** Tells when the browser is about to freeze the page, and when it goes on. */
  page?: EventTarget & { visibilityState?: DocumentVisibilityState };
  /** How often a tab that is looked at asks whether the master lives. */
  heartbeatMs: number;
  /** After so long without an answer the master counts as stuck. */
  ttlMs: number;
};

/**
 * The holder of one named lock is master, and the others queue for it. Each tab also holds a lock
 * of its own, whose name tells its build.
 *
 * undecided → master: the lock is free
 * undecided → slave: a tab of the same build, or of a newer one, has the lock
 * undecided → master: a tab of an older build has it, and loses it once this one has learned from it
 * slave → master: the lock's holder is gone, and this tab is next; or it is stuck, and loses the lock
 * master → slave: another tab took the lock, or the page is frozen
 */
export class LockElector implements Elector {
  readonly #options: LockElectorOptions;
  readonly #marker: string;
  readonly #life = new AbortController();
  #queued: AbortController | null = null;
  /** Gives the master's lock back; null while another tab has it. */
  #release: (() => void) | null = null;
  #watch: ReturnType<typeof setInterval> | undefined;
  /** Since when the master has been asked in vain. */
  #silentMs = 0;

  constructor(options: LockElectorOptions) {
    this.#options = options;
    const { lockName, standing, tabId } = options;
    this.#marker = `${lockName}@${standing.build}@${tabId}`;
  }

  start(learn: () => Promise<void>): void {
    const { channel, page, standing } = this.#options;
    const { signal } = this.#life;
    channel.addEventListener("message", ({ data }) => this.#hear(data), { signal });
    page?.addEventListener("freeze", () => this.#stepAside(), { signal });
    page?.addEventListener("resume", () => void this.#queue(), { signal });
    page?.addEventListener("visibilitychange", () => this.#watchWhileWaiting(), { signal });
    standing.role.listen(() => this.#watchWhileWaiting());
    void this.#enter(learn).then(() => standing.settle());
  }

  async isStillMaster(): Promise<boolean> {
    const held = await this.#heldLocks();
    if (!held) return this.#release !== null;
    const holderOf = (lock: string) => held.find(({ name }) => name === lock)?.clientId;
    const self = holderOf(this.#marker);
    return self !== undefined && self === holderOf(this.#options.lockName);
  }

  dispose(): void {
    this.#life.abort();
    clearInterval(this.#watch);
    this.#queued?.abort();
    this.#release?.();
    this.#options.channel.close();
  }

  get #isOver(): boolean {
    return this.#life.signal.aborted;
  }

  #hear({ kind, build = 0 }: ElectionMessage): void {
    this.#options.standing.noticeBuild(build);
    if (kind === ElectionKind.Heartbeat) this.#silentMs = 0;
    else if (kind === ElectionKind.Hello && this.#release) this.#say(ElectionKind.Heartbeat);
  }

  /** The master, and a tab that nobody looks at, have nothing to ask. */
  #watchWhileWaiting(): void {
    const { standing, page, heartbeatMs } = this.#options;
    clearInterval(this.#watch);
    this.#silentMs = 0;
    const isWaiting = standing.role.get() === TabRole.Slave && page?.visibilityState !== "hidden";
    if (isWaiting && !this.#isOver) {
      this.#watch = setInterval(() => this.#watchMaster(), heartbeatMs);
    }
  }

  /** A page that hangs, or that a phone has put to sleep, keeps its locks and does nothing. */
  #watchMaster(): void {
    const { heartbeatMs, ttlMs } = this.#options;
    const isStuck = this.#silentMs >= ttlMs;
    this.#silentMs = isStuck ? 0 : this.#silentMs + heartbeatMs;
    if (isStuck) void this.#steal();
    else this.#say(ElectionKind.Hello);
  }

  #say(kind: ElectionMessage["kind"]): void {
    const { channel, tabId, startedAt, standing } = this.#options;
    const message: ElectionMessage = { kind, tabId, startedAt, build: standing.build };
    channel.postMessage(message);
  }

  async #enter(learn: () => Promise<void>): Promise<void> {
    const { standing } = this.#options;
    await this.#holdMarker();
    if (this.#isOver) return;
    this.#say(ElectionKind.Hello);
    const isNext = this.#queue();
    let masterBuild = await this.#masterBuild();
    if (masterBuild !== null && standing.build > masterBuild) {
      // There is nobody to learn from any more when the lock comes by itself.
      await Promise.race([learn(), isNext]);
      // Another tab may have been quicker.
      masterBuild = await this.#masterBuild();
    }
    if (this.#isOver || this.#release || masterBuild === null) return;
    if (standing.build > masterBuild) await this.#steal();
    else standing.role.set(TabRole.Slave);
  }

  /** Null when no other tab has the lock. */
  async #masterBuild(): Promise<number | null> {
    const { standing, lockName } = this.#options;
    const held = await this.#heldLocks();
    // Nobody can tell who has the lock: if it is free, it comes in a moment.
    if (!held) return Number.POSITIVE_INFINITY;
    for (const { name } of held) standing.noticeBuild(this.#buildOf(name));
    const master = held.find(({ name }) => name === lockName);
    const self = held.find(({ name }) => name === this.#marker);
    if (!master || master.clientId === self?.clientId) return null;
    const ofMaster = held.filter(({ clientId }) => clientId === master.clientId);
    return Math.max(...ofMaster.map(({ name }) => this.#buildOf(name)));
  }

  /** Resolves once the lock is held. */
  #holdMarker(): Promise<void> {
    const { signal } = this.#life;
    return new Promise((resolve) => {
      const holdForLife = () => {
        resolve();
        return new Promise<void>((end) => signal.addEventListener("abort", () => end()));
      };
      this.#options.locks.request(this.#marker, { signal }, holdForLife).catch(() => resolve());
    });
  }

  async #heldLocks(): Promise<LockInfo[] | undefined> {
    try {
      return (await this.#options.locks.query()).held;
    } catch {
      return undefined;
    }
  }

  /** The build that a marker tells; 0 for other locks. */
  #buildOf(name = ""): number {
    const prefix = `${this.#options.lockName}@`;
    return name.startsWith(prefix) ? Number.parseInt(name.slice(prefix.length), 10) || 0 : 0;
  }

  #queue(): Promise<void> {
    this.#queued?.abort();
    this.#queued = new AbortController();
    return this.#request({ signal: this.#queued.signal });
  }

  #steal(): Promise<void> {
    this.#queued?.abort();
    return this.#request({ steal: true });
  }

  /** Resolves once the lock is here, or can't come any more. */
  #request(how: LockOptions): Promise<void> {
    const { locks, lockName, standing } = this.#options;
    return new Promise((resolve) => {
      const hold = () => {
        if (this.#isOver) return undefined;
        const released = new Promise<void>((release) => {
          this.#release = release;
        });
        standing.role.set(TabRole.Master);
        resolve();
        return released;
      };
      locks.request(lockName, how, hold).catch((error) => {
        resolve();
        const isTaken = error.name === "AbortError" && !how.signal?.aborted;
        if (isTaken && !this.#isOver) this.#lost();
      });
    });
  }

  #lost(): void {
    this.#release = null;
    this.#options.standing.role.set(TabRole.Slave);
    void this.#queue();
  }

  /** A frozen page does nothing, but would keep its locks. */
  #stepAside(): void {
    this.#queued?.abort();
    this.#release?.();
    this.#release = null;
    this.#options.standing.role.set(TabRole.Slave);
  }
}
