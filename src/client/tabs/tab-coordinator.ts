import type { Unsubscribe } from "@/lib/store/value-store";
import { TabRole } from "@/wire/phases";
import { HeartbeatElector } from "./heartbeat-elector";
import { LockElector, type LockElectorOptions, type NamedLocks } from "./lock-elector";
import { type Elector, TabStanding } from "./tab-standing";

export type TabCoordinatorOptions = {
  tabId?: string;
  /** Grows with every release: the newest one is master. */
  build?: number;
  lockName?: string;
  channelName?: string;
  createChannel?(name: string): BroadcastChannel;
  /** Null for a browser without them. */
  locks?: NamedLocks | null;
  page?: LockElectorOptions["page"];
  /** Epoch milliseconds. */
  now?(): number;
  heartbeatMs?: number;
  ttlMs?: number;
};

/**
 * How often tabs tell that they live, and after how long a silent one counts as gone. With locks a
 * master that was only busy loses little: the browser tells who may act as one. Shorter than this,
 * ordinary work would cost it the role.
 */
const lockPace = { heartbeatMs: 400, ttlMs: 1200 };
const heartbeatPace = { heartbeatMs: 1500, ttlMs: 4500 };

const makeTabId = (now: number) => `${now.toString(36)}:${Math.random().toString(36).slice(2)}`;

/** Finds out which of a user's tabs does the work that only one may do. */
export class TabCoordinator {
  readonly tabId: string;
  readonly #standing: TabStanding;
  readonly #elector: Elector;

  constructor({
    now = Date.now,
    tabId = makeTabId(now()),
    build = 0,
    lockName = "ulmera:master",
    channelName = "ulmera:multitab",
    createChannel = (name) => new BroadcastChannel(name),
    locks = globalThis.navigator?.locks ?? null,
    page = globalThis.document,
    ...pace
  }: TabCoordinatorOptions = {}) {
    this.tabId = tabId;
    const standing = new TabStanding(build);
    this.#standing = standing;
    const channel = createChannel(channelName);
    const common = { tabId, standing, channel };
    this.#elector = locks
      ? new LockElector({
          ...common,
          locks,
          lockName,
          startedAt: now(),
          page,
          ...lockPace,
          ...pace,
        })
      : new HeartbeatElector({ ...common, now, ...heartbeatPace, ...pace });
  }

  /** `learn` runs before this tab takes the work from an older build. */
  start(learn = async () => {}): void {
    this.#elector.start(learn);
  }

  /** For good. */
  dispose(): void {
    this.#elector.dispose();
  }

  /** Says master before the election is settled, when nobody knows yet. */
  getRole(): TabRole {
    return this.#standing.role.get();
  }

  isMaster(): boolean {
    return this.getRole() === TabRole.Master;
  }

  /** The same as the browser tells it, which a tab that hung may not know yet. */
  isStillMaster(): Promise<boolean> {
    return this.#elector.isStillMaster();
  }

  /** Resolves when the first decision is made. Only from then on a master may act as one. */
  settled(): Promise<void> {
    return this.#standing.settled;
  }

  /** Called at once, and with every other role. */
  onRoleChange(listener: (role: TabRole) => void): Unsubscribe {
    return this.#standing.role.subscribe(listener);
  }

  /** Called with the number of every newer build that another tab runs. */
  onSuperseded(listener: (build: number) => void): Unsubscribe {
    return this.#standing.supersededBy.subscribe((build) => {
      if (build > 0) listener(build);
    });
  }
}
