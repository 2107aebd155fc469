/*
 * Elects a master by messages alone. Messages and a timer keep a table of living tabs up to date,
 * and after each update the table is sorted anew and its first entry sets the role in the shared
 * standing. Nothing is negotiated: tabs agree as soon as their tables do.
 */
import { TabRole } from "@/wire/phases";
import { ElectionKind, type ElectionMessage, type Elector, type TabStanding } from "./tab-standing";

export type HeartbeatElectorOptions = {
  tabId: string;
  standing: TabStanding;
  channel: BroadcastChannel;
  /** Epoch milliseconds. */
  now(): number;
  heartbeatMs: number;
  /** After so long without a sign a tab counts as gone. */
  ttlMs: number;
};

type KnownTab = { tabId: string; build: number; startedAt: number; lastSeen: number };

/**
 * For browsers without named locks: every tab tells the others that it lives, and all of them find
 * the same master by the same order. After a change two may call themselves that for a heartbeat.
 */
export class HeartbeatElector implements Elector {
  readonly #options: HeartbeatElectorOptions;
  readonly #self: KnownTab;
  readonly #tabs = new Map<string, KnownTab>();
  readonly #life = new AbortController();
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(options: HeartbeatElectorOptions) {
    this.#options = options;
    const { tabId, standing, now } = options;
    this.#self = { tabId, build: standing.build, startedAt: now(), lastSeen: now() };
    // The table holds this very object, so refreshing it updates the table too, and #elect can
    // recognise it by identity.
    this.#tabs.set(tabId, this.#self);
  }

  start(): void {
    const { channel, standing, heartbeatMs } = this.#options;
    const { signal } = this.#life;
    channel.addEventListener("message", ({ data }) => this.#hear(data), { signal });
    this.#post(ElectionKind.Hello);
    // The table still holds only this tab, so it begins as master and steps down when an answer
    // shows a better one.
    this.#elect();
    standing.settle();
    this.#timer = setInterval(() => this.#beat(), heartbeatMs);
  }

  async isStillMaster(): Promise<boolean> {
    return this.#options.standing.role.get() === TabRole.Master;
  }

  dispose(): void {
    // A second call would post on a closed channel, which throws. The farewell below must likewise
    // go out before the channel closes.
    if (this.#life.signal.aborted) return;
    this.#post(ElectionKind.Bye);
    clearInterval(this.#timer);
    this.#life.abort();
    this.#options.channel.close();
  }

  #beat(): void {
    const { now, ttlMs } = this.#options;
    // Each beat renews the own entry, so a gap longer than the limit means that the timer stood
    // still. The others then get a full ttlMs to be heard again.
    const hasSlept = now() - this.#self.lastSeen > ttlMs;
    // Whoever slept heard nobody: that doesn't mean that nobody is there.
    for (const tab of hasSlept ? this.#tabs.values() : [this.#self]) tab.lastSeen = now();
    this.#post(ElectionKind.Heartbeat);
    this.#elect();
  }

  #hear({ kind, tabId, startedAt, build = 0 }: ElectionMessage): void {
    if (tabId === this.#self.tabId) return;
    if (kind === ElectionKind.Bye) this.#tabs.delete(tabId);
    else {
      this.#tabs.set(tabId, { tabId, build, startedAt, lastSeen: this.#options.now() });
      this.#options.standing.noticeBuild(build);
      // Only a hello is answered; answering heartbeats too would keep two tabs replying to each
      // other forever.
      if (kind === ElectionKind.Hello) this.#post(ElectionKind.Heartbeat);
    }
    this.#elect();
  }

  #elect(): void {
    const { now, ttlMs, standing } = this.#options;
    for (const tab of this.#tabs.values()) {
      if (tab !== this.#self && now() - tab.lastSeen > ttlMs) this.#tabs.delete(tab.tabId);
    }
    // Builds 1, 1 and 2 put the 2 first; between the others the earlier start wins, then the
    // smaller id. The own entry is never removed, so there is always a first.
    const [master] = [...this.#tabs.values()].sort(
      (a, b) => b.build - a.build || a.startedAt - b.startedAt || (a.tabId < b.tabId ? -1 : 1),
    );
    standing.role.set(master === this.#self ? TabRole.Master : TabRole.Slave);
  }

  #post(kind: ElectionMessage["kind"]): void {
    const { tabId, startedAt, build } = this.#self;
    const message: ElectionMessage = { kind, tabId, startedAt, build };
    this.#options.channel.postMessage(message);
  }
}
