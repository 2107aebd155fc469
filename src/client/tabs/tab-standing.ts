import { ValueStore } from "@/lib/store/value-store";
import { TabRole } from "@/wire/phases";

/** What a tab is among the tabs of one user, as its elector finds out. */
export class TabStanding {
  /** Master until the first decision, which may well be another one. */
  readonly role = new ValueStore(TabRole.Master);
  /** The newest build that another tab runs, if it is newer than this one's; else 0. */
  readonly supersededBy = new ValueStore(0);
  readonly settled: Promise<void>;
  /** The first decision is made. */
  settle: () => void = () => {};

  constructor(readonly build: number) {
    this.settled = new Promise((resolve) => {
      this.settle = resolve;
    });
  }

  noticeBuild(build: number): void {
    if (build > this.build && build > this.supersededBy.get()) this.supersededBy.set(build);
  }
}

/** How tabs decide among themselves who is master. */
export type Elector = {
  /** `learn` runs before this tab takes the work from a master that can still tell what it knows. */
  start(learn: () => Promise<void>): void;
  /** Whether this tab is master now. One that hung may have lost the role without knowing it. */
  isStillMaster(): Promise<boolean>;
  /** Leaves the election; another tab becomes master. */
  dispose(): void;
};

export const ElectionKind = { Hello: 0, Heartbeat: 1, Bye: 2 } as const;

export type ElectionMessage = {
  kind: (typeof ElectionKind)[keyof typeof ElectionKind];
  tabId: string;
  /** Epoch milliseconds. */
  startedAt: number;
  build?: number;
};
