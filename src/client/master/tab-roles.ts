import { doublingDelay } from "@/lib/back-off";
import type { TableStore } from "@/lib/store/table-store";
import type { Unsubscribe, ValueStore } from "@/lib/store/value-store";
import { coreLog } from "@/wire/core-logger";
import { TabRole } from "@/wire/phases";
import type { ClientCache } from "../core/client-cache";
import type { ClientCore } from "../core/client-core";
import type { ZoneRegistry } from "../tabs/action-bridge";
import { mirroredStores, type ShownWork } from "../tabs/mirrored-stores";
import { startStoreMirror } from "../tabs/store-mirror";
import { keepListsFresh } from "../tasks/lists";
import { startWindowPrefetch } from "../tasks/window-prefetch";
import { startConnectionProjector } from "./connection-projector";
import type { AskMaster } from "./master-duties";
import { followTabFocus, type TabFocus } from "./tab-focus";
import type { TabLinks } from "./tab-links";
import type { WorkOnScreen } from "./work-on-screen";

/** Between tries to start a guest's engine. */
const SHORTEST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;

/** How long a newer build waits for what an older one knows. */
const PATIENCE_MS = 3000;

export type TabRolesOptions = {
  /** Where this tab's role is told. */
  role: ValueStore<TabRole>;
  core: ClientCore;
  cache: ClientCache;
  screen: WorkOnScreen;
  /** Null for a client that has no other tabs. */
  links: TabLinks | null;
  /** What other tabs may ask of this one while it is the master. */
  registry: ZoneRegistry;
  ask: AskMaster;
  focusOfTabs: TableStore<TabFocus>;
  /** Called when there is a master that hasn't heard of this tab yet. */
  onNewMaster(): void;
  isGuest: boolean;
};

/**
 * Starts and ends what this tab does among the tabs of its user.
 *
 * unknown → master: it was elected, or there are no other tabs
 * unknown → slave: another tab works, and this one shows the same
 * master ⇄ slave: by way of unknown, where the calls of screens wait
 */
export class TabRoles {
  readonly #options: TabRolesOptions;
  /** What ends with the role, the last one first. */
  #ends: Unsubscribe[] = [];
  /** Moves on with every role: whoever waited for something compares it. */
  #turn = 0;
  #leaveElection: Unsubscribe = () => {};

  constructor(options: TabRolesOptions) {
    this.#options = options;
  }

  /**
   * Resolves once this tab shows what the user saw last and has its role. The engine begins after
   * that, except in a client that has no other tabs.
   */
  async start(): Promise<void> {
    const { core, cache, links } = this.#options;
    const isCurrent = this.#beginTurn();
    core.supervisor?.enable();
    const opened = cache.open();
    links?.coordinator.start(async () => {
      await opened;
      if (isCurrent()) await this.#learn(links);
    });
    // Until the election is settled every tab calls itself master, and none may act as one.
    await Promise.all([opened, links?.coordinator.settled()]);
    if (!isCurrent()) return;
    if (!links) {
      await this.#lead(isCurrent);
      await this.#runEngine(isCurrent);
      return;
    }
    await new Promise<void>((resolve, reject) => {
      this.#leaveElection = links.coordinator.onRoleChange((role) => {
        this.#apply(role, links).then(resolve, reject);
      });
    });
  }

  stop(): void {
    this.#leaveElection();
    this.#beginTurn();
    // Calls that still wait for a role find a closed connection.
    this.#options.role.set(TabRole.Master);
  }

  #beginTurn(): () => boolean {
    const { role, core, ask, links } = this.#options;
    role.set(TabRole.Unknown);
    for (const end of this.#ends.splice(0).reverse()) end();
    // Whoever is the master next gets the messages: this tab too has older ones to send first.
    const tabId = links?.tabId ?? "";
    core.queue.follow({
      adopt: ({ message, media, behind }) => ask("takeMessage", message, media, tabId, behind),
      fateOf: (randomId) => ask("fateOfMessage", randomId),
    });
    const turn = ++this.#turn;
    return () => turn === this.#turn;
  }

  async #apply(role: TabRole, links: TabLinks): Promise<void> {
    this.#options.core.telemetry.event("multitab.role", { role });
    const isCurrent = this.#beginTurn();
    if (role === TabRole.Slave) {
      this.#follow(links, isCurrent);
      return;
    }
    await this.#lead(isCurrent);
    void this.#runEngine(isCurrent);
  }

  async #lead(isCurrent: () => boolean): Promise<void> {
    const { core, cache, screen, links, registry, focusOfTabs, onNewMaster } = this.#options;
    const { engine, supervisor, queue, intents, world } = core;
    this.#ends.push(() => cache.detach());
    for (const each of Object.values(intents)) each.lead();
    await cache.attach(isCurrent);
    if (!isCurrent()) return;
    screen.forgetMaster();
    world.takeOver();
    queue.lead();
    // In a tab that had little to do the pause may have grown long.
    supervisor?.retryNow();
    this.#ends.push(
      startConnectionProjector(world, engine, supervisor),
      followTabFocus(focusOfTabs, engine),
    );
    links?.bridge.start(TabRole.Master, registry);
    if (links) this.#mirror(TabRole.Master, links, screen.own);
    this.#options.role.set(TabRole.Master);
    onNewMaster();
  }

  /** The disk has less than the master of an older build, and the other tabs would lose the rest. */
  #learn(links: TabLinks): Promise<void> {
    return new Promise((resolve) => {
      this.#mirror(TabRole.Slave, links, this.#options.screen.ofMaster, resolve);
      // It may not speak as this build does.
      setTimeout(resolve, PATIENCE_MS);
    });
  }

  async #runEngine(isCurrent: () => boolean): Promise<void> {
    const { core, isGuest } = this.#options;
    if (!isCurrent()) return;
    this.#ends.push(() => void core.engine.stop());
    await this.#startEngine(isCurrent);
    if (!isCurrent()) return;
    core.kick();
    if (isGuest) return;
    this.#ends.push(startWindowPrefetch(core.world, core.zones.timeline), keepListsFresh(core));
  }

  /** Only a guest's engine can fail to start: it has nothing to go on from before its first answer. */
  async #startEngine(isCurrent: () => boolean): Promise<void> {
    for (let failures = 0; isCurrent(); failures++) {
      try {
        return await this.#options.core.engine.start();
      } catch (error) {
        coreLog.warn("the guest's timeline can't be opened yet", error);
      }
      const pauseMs = doublingDelay(failures, SHORTEST_PAUSE_MS, LONGEST_PAUSE_MS);
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
    }
  }

  #follow(links: TabLinks, isCurrent: () => boolean): void {
    const { core, screen, registry, ask, role, onNewMaster } = this.#options;
    const { intents } = core;
    links.bridge.start(TabRole.Slave, registry);
    const copy = () => this.#mirror(TabRole.Slave, links, screen.ofMaster);
    const stopCopying = copy();
    // What this tab asked for as the master may be answered now, and nobody corrects it later.
    void core.allAnswered().then((wasWaiting) => {
      if (!wasWaiting || !isCurrent()) return;
      stopCopying();
      copy();
    });
    role.set(TabRole.Slave);
    // The new master may have looked before they lay there.
    void core.queue.stored().then(() => void ask("restoreMessages"));
    for (const kind of ["reads", "draftIntents", "reactionIntents"] as const) {
      void intents[kind].handOver((key, value) => ask("takeIntent", kind, key, value), isCurrent);
    }
    onNewMaster();
    this.#ends.push(links.onMasterChange(onNewMaster));
  }

  #mirror(
    role: TabRole,
    { mirror: channel, tabId }: TabLinks,
    work: ShownWork,
    onDone = () => {},
  ): Unsubscribe {
    const { core, focusOfTabs } = this.#options;
    const { world, places, untoldNews, returnedWords } = core;
    const more = { focusOfTabs, places: places.table, untoldNews, returnedWords };
    const stores = mirroredStores(world, work, more);
    // Between two masters' worlds no place is sure: the one may be further than the other.
    const onBegun = () => world.stateNeed.set("anew");
    const onCopied = () => {
      places.copied();
      onDone();
    };
    const stop = startStoreMirror(role, { stores, channel, tabId, onBegun, onCopied });
    this.#ends.push(stop);
    return stop;
  }
}
