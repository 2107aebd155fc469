import { isRecord } from "@/lib/is-record";
import { SingleFlight } from "@/lib/single-flight";
import { id } from "../errors/measures";
import { deleteErrorOutboxDatabases } from "./outbox-databases";

/*
 * Each tab has an outbox of its own for each account. It finds it again after a reload, and leaves it
 * to another tab of the same account when it closes. Whoever holds a tab's lock may touch its outboxes.
 */

export type TabErrorOutboxState = {
  readonly tab: string;
  /** Null: signed out. */
  readonly active?: { readonly account: string | null; readonly name: string };
  /** Used until it is known who is signed in. */
  readonly bootstrap?: string;
  /** Given up, to be deleted. */
  readonly retired: readonly string[];
};

/** The outbox of a tab that was closed. */
export type OrphanedOutbox = {
  readonly name: string;
  close(deleteIt: boolean): Promise<void>;
};

export type TabErrorOutboxNames = {
  readonly initialName: string;
  /** The outbox for an account. */
  select(account: string | null): string;
  /** Deletes given up ones, but for those in use. */
  cleanup(keep: ReadonlySet<string>): Promise<void>;
  recover(account: string): Promise<OrphanedOutbox[]>;
  close(): Promise<void>;
};

const key = "ulmera.telemetry.outbox.v1";
const mirrorPrefix = `${key}.tab.`;
const uuid = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/;

const newName = (tab: string) => `ulmera-errors-${tab}-${id()}`;

export function parseTabErrorOutboxState(text: string | null): TabErrorOutboxState | null {
  const saved: unknown = JSON.parse(text ?? "null");
  if (!isRecord(saved) || typeof saved.tab !== "string" || !uuid.test(saved.tab)) return null;
  const { tab, active, bootstrap, retired } = saved;
  const isName = (name: unknown): name is string =>
    typeof name === "string" &&
    name.startsWith(`ulmera-errors-${tab}-`) &&
    name.length === 87 &&
    uuid.test(name.slice(-36));
  const isActive =
    isRecord(active) &&
    (active.account === null || typeof active.account === "string") &&
    isName(active.name);
  return {
    tab,
    ...(isActive && { active: active as TabErrorOutboxState["active"] }),
    ...(isName(bootstrap) && { bootstrap }),
    retired: Array.isArray(retired) ? retired.filter(isName) : [],
  };
}

/** Gives the function that lets the lock go and waits until it is free; null when others hold it. */
export function acquireTabLock(tab: string): Promise<(() => Promise<void>) | null> {
  return new Promise((resolve) => {
    const held = navigator.locks.request(
      `ulmera.telemetry.tab.${tab}`,
      { ifAvailable: true },
      (lock) => {
        if (!lock) return resolve(null);
        return new Promise<void>((letGo) => {
          resolve(async () => {
            letGo();
            await held;
          });
        });
      },
    );
    held.catch(() => resolve(null));
  });
}

export async function createTabErrorOutboxNames(onError: () => void): Promise<TabErrorOutboxNames> {
  const guarded = <T>(work: () => T, otherwise: T): T => {
    try {
      return work();
    } catch {
      onError();
      return otherwise;
    }
  };
  const fresh = (): TabErrorOutboxState => ({ tab: id(), retired: [] });

  let state = guarded(() => parseTabErrorOutboxState(sessionStorage.getItem(key)), null);
  let release: (() => Promise<void>) | null = null;
  if (navigator.locks) {
    if (state) release = await acquireTabLock(state.tab);
    if (!release) {
      // A tab that was duplicated brings the record of one that still lives.
      state = fresh();
      release = await acquireTabLock(state.tab);
    }
  }
  if (!state || !release) {
    onError();
    state = fresh();
  }
  let current: TabErrorOutboxState = state;

  const save = (next: TabErrorOutboxState) => {
    current = next;
    guarded(() => {
      const text = JSON.stringify(current);
      sessionStorage.setItem(key, text);
      if (release) localStorage.setItem(mirrorPrefix + current.tab, text);
    }, undefined);
  };

  const { active, bootstrap } = current;
  const initialName = (active?.account === null ? active.name : bootstrap) ?? newName(current.tab);
  save({ ...current, bootstrap: initialName });

  const deletions = new SingleFlight<void>();
  const running = new Set<Promise<void>>();
  let hasSelected = false;

  const retire = async (name: string) => {
    try {
      await deletions.run(name, () => deleteErrorOutboxDatabases(name));
      save({ ...current, retired: current.retired.filter((other) => other !== name) });
    } catch {
      onError();
    }
  };

  const names: TabErrorOutboxNames = {
    initialName,
    select(account) {
      const { active, bootstrap, retired, tab } = current;
      const known = active?.account === account ? active.name : undefined;
      const name = !hasSelected && account === null ? initialName : (known ?? newName(tab));
      hasSelected = true;
      const givenUp = [active?.name, bootstrap].flatMap((old) => (old && old !== name ? old : []));
      save({ tab, active: { account, name }, retired: [...new Set([...retired, ...givenUp])] });
      return name;
    },
    async cleanup(keep) {
      const { active, bootstrap, retired } = current;
      const inUse = (name: string) => keep.has(name) || name === active?.name || name === bootstrap;
      const work = Promise.all(retired.filter((name) => !inUse(name)).map(retire)).then(() => {});
      running.add(work);
      await work.finally(() => running.delete(work));
    },
    async recover(account) {
      if (!release) return [];
      const keys = guarded(() => Object.keys(localStorage), []).filter(
        (name) => name.startsWith(mirrorPrefix) && name !== mirrorPrefix + current.tab,
      );
      const found: OrphanedOutbox[] = [];
      for (const mirror of keys) {
        const orphan = await adopt(mirror, account, onError);
        if (orphan) found.push(orphan);
      }
      return found;
    },
    async close() {
      await Promise.all(running);
      await release?.();
    },
  };
  // Beside the start: a database that doesn't answer holds up nobody.
  void names.cleanup(new Set());
  return names;
}

/** The record of another tab, when its outbox is of that account, or of nobody: then anybody may send it. */
function readMirror(mirror: string, account: string): TabErrorOutboxState | null {
  const state = parseTabErrorOutboxState(localStorage.getItem(mirror));
  const isOurs = (state?.active?.account ?? account) === account;
  return state && isOurs && mirror === mirrorPrefix + state.tab ? state : null;
}

async function adopt(
  mirror: string,
  account: string,
  onError: () => void,
): Promise<OrphanedOutbox | null> {
  let release: (() => Promise<void>) | null = null;
  try {
    const seen = readMirror(mirror, account);
    if (!seen) return null;
    release = await acquireTabLock(seen.tab);
    if (!release) return null;
    const letGo = release;
    // It may have changed until we had the lock.
    const state = readMirror(mirror, account);
    const [name, ...others] = state
      ? [state.active?.name, state.bootstrap, ...state.retired].filter((one) => one !== undefined)
      : [];
    if (name === undefined) {
      await letGo();
      return null;
    }
    return {
      name,
      async close(deleteIt) {
        try {
          if (!deleteIt) return;
          await Promise.all([name, ...others].map(deleteErrorOutboxDatabases));
          localStorage.removeItem(mirror);
        } catch {
          onError();
        } finally {
          await letGo();
        }
      },
    };
  } catch {
    onError();
    await release?.();
    return null;
  }
}
