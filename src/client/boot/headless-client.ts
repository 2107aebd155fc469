/*
 * Puts together everything one user's client consists of: the core, its cache, the links to other
 * tabs and the role this tab has among them. With links, the zones are handed out behind proxies
 * that use the master call; without them the core's own zones are handed out directly. The role
 * store, the table of focuses and the registry are shared with `TabRoles`, which is started last.
 * `start` fills `stops` with the listeners of the page, and both `stop` and `signOut` pass through
 * `end`, which works once and can't be undone.
 */
import { TableStore } from "@/lib/store/table-store";
import { type Unsubscribe, ValueStore } from "@/lib/store/value-store";
import { DialPhase, TabRole } from "@/wire/phases";
import { ClientCache, type ClientCacheOptions } from "../core/client-cache";
import { ClientCore, type CoreOptions } from "../core/client-core";
import { startTelemetry } from "../core/client-telemetry";
import type { ClientStores, UlmeraClient } from "../current-client";
import { WrittenTexts } from "../drafts/written-texts";
import { askThrough, createMasterDuties } from "../master/master-duties";
import { OwnFocus, type TabFocus } from "../master/tab-focus";
import { type MultitabOptions, TabLinks } from "../master/tab-links";
import { TabRoles } from "../master/tab-roles";
import { WorkOnScreen } from "../master/work-on-screen";
import { createMasterCall, proxyZones } from "../master/zone-proxy";
import { watchPage } from "../sync/page-liveness";
import { announceNews } from "../tasks/news-notices";
import type { Notify } from "../tasks/notices";
import { announceRefusals } from "../tasks/refusals";

export type ClientOptions = CoreOptions & {
  auth: CoreOptions["auth"] & {
    /** Calls back with the user's id whenever their session is new or renewed. */
    onChange?(listener: (userId: string | null) => void): Unsubscribe;
  };
  /** Absent for a client that lives in memory. */
  offlineCache?: ClientCacheOptions;
  /** Absent for a client that has no other tabs. */
  multitab?: MultitabOptions;
  notify?: Notify;
};

export type HeadlessClient = UlmeraClient & {
  /** Stops for good, and leaves nothing of the user in this browser. */
  signOut(): Promise<void>;
};

/** Everything that one user has in this page, at rest until `start`. */
export function createHeadlessClient(options: ClientOptions): HeadlessClient {
  const { auth, notify = () => {}, onEphemeral = () => {} } = options;
  const isGuest = options.guest !== undefined;
  const core = new ClientCore({
    ...options,
    // `links` is a constant declared further down, so an event must not arrive before that line
    // has run: reading it earlier throws, even with the optional call. Other tabs get the event
    // first, then the listener of this one.
    onEphemeral(event) {
      links?.passOn(event);
      onEphemeral(event);
    },
  });
  const { world, queue, engine, supervisor, telemetry, zones } = core;
  const cache = new ClientCache(core, options.offlineCache);
  const { offlineCache } = options;
  const writtenTexts = new WrittenTexts(
    offlineCache && { userId: offlineCache.selfId, keys: offlineCache.keys },
  );
  const screen = new WorkOnScreen(engine, queue);

  // Null stands for a client without other tabs, and each later use of `links` has to allow for
  // it.
  const links = options.multitab ? new TabLinks(options.multitab, telemetry) : null;
  const role = new ValueStore<TabRole>(TabRole.Unknown);
  const focusOfTabs = new TableStore<TabFocus>();
  const duties = createMasterDuties(core, focusOfTabs);
  // The duties are reached under the name `client`, next to the zones. They are spread last, so a
  // zone with that name would be replaced.
  const registry = { ...zones, client: duties };
  const call = createMasterCall(registry, role, links);
  const ask = askThrough(call);
  const focus = new OwnFocus((current) => void ask("setFocus", links?.tabId ?? "", current));
  const roles = new TabRoles({
    role,
    core,
    cache,
    screen,
    links,
    registry,
    ask,
    isGuest,
    focusOfTabs,
    // A master that has just taken over hasn't heard from this tab, so the focus is told again
    // although it didn't change.
    onNewMaster: () => focus.tell(),
  });

  // The order of the spreads counts: where the screen shows a table under the same name as the
  // world, the one of the screen wins.
  const stores: ClientStores = {
    ...world.tables,
    ...screen.shown,
    returnedWords: core.returnedWords,
    selfId: world.selfId,
    connection: world.connection,
    isRestored: world.isRestored,
    settings: world.settings,
    notificationState: world.notificationState,
    newsUnread: world.newsUnread,
    loadedLists: world.loadedLists,
    reconnectPhase: supervisor?.phase ?? new ValueStore<DialPhase>(DialPhase.Idle),
    pendingByTimeline: (timelineId) => screen.messagesOf(timelineId),
    // The message may still be here, or with the master already.
    discardPending(randomId) {
      queue.discard(randomId);
      void ask("discardPending", randomId);
    },
    retryPending(randomId) {
      queue.retry(randomId);
      void ask("retryPending", randomId);
    },
  };

  const retryNow = () => {
    // A tab without a supervisor skips this step, but the request to the master goes out either
    // way.
    supervisor?.retryNow();
    void ask("retryConnection");
  };

  let stops: Unsubscribe[] = [];
  let isOver = false;
  const end = () => {
    if (isOver) return;
    isOver = true;
    // `splice` empties the list while handing over its entries, so no listener is stopped twice.
    for (const stop of stops.splice(0)) stop();
    // This has to go out before the links are closed below.
    if (role.get() === TabRole.Slave) void ask("dropFocus", links?.tabId ?? "");
    core.end();
    roles.stop();
    links?.close();
    writtenTexts.close();
  };

  return {
    ...(links ? proxyZones(core, call, ask, focus) : zones),
    stores,
    guestMode: isGuest,
    // A getter, because the role changes after this object is made; a plain property, or a spread
    // copy of the client, would keep the value of that moment.
    get role() {
      return role.get();
    },
    reconnect: {
      nextRetryAt: supervisor?.nextRetryAt ?? new ValueStore<number | null>(null),
      retryNow,
    },
    writtenTexts,
    messagesStored: () => queue.stored(),
    hasUnstoredMessages: queue.hasUnstored,
    isWrittenHere: (randomId) => queue.isWrittenHere(randomId),
    claimWord: (about) => ask("claimWord", about),
    openChat: (chatId) => ask("openChat", chatId),
    closeChat: (chatId) => ask("closeChat", chatId),
    onSuperseded: (listener) => links?.coordinator.onSuperseded(listener) ?? (() => {}),
    withTelemetryContext: (context, work) => telemetry.withContext(context, work),

    async start() {
      // `isOver` is never reset, so a client that has ended stays ended.
      if (isOver) return;
      telemetry.event("client.start", { guest: isGuest });
      links?.onPassedOn((event) => {
        // A master that has just lost its role may not know it yet: this one hears for itself.
        if (role.get() !== TabRole.Master) onEphemeral(event);
      });
      const describe = () => ({
        role: role.get(),
        guest: isGuest,
        cache: { enabled: cache.isOpen },
      });
      // The list is filled before the roles are awaited, so that a `stop` during the start finds
      // the listeners and ends them.
      stops = [
        startTelemetry(telemetry, stores, describe),
        // However long the pause still is, the user shouldn't have to wait for its end.
        watchPage(retryNow),
        auth.onChange?.((userId) => userId && core.sessionRenewed()) ?? (() => {}),
        announceRefusals({
          pendingMessages: stores.pendingMessages,
          isWrittenHere: (randomId) => queue.isWrittenHere(randomId),
          isMaster: () => role.get() === TabRole.Master,
          // The prefix keeps refusals apart from other words claimed the same way: the id `7` is
          // claimed as `refusal:7`.
          claim: (id) => ask("claimWord", `refusal:${id}`),
          notify,
        }),
        announceNews({
          untoldNews: core.untoldNews,
          news: stores.news,
          claim: (postId) => ask("claimNews", postId),
          notify,
        }),
      ];
      // Not awaited, so the roles don't have to wait for the texts.
      void writtenTexts.open();
      await roles.start();
    },
    async stop() {
      telemetry.event("client.stop");
      queue.leave();
      end();
    },
    async signOut() {
      telemetry.event("client.signOut");
      // The links and the written texts are closed before anything is wiped. After an earlier
      // `stop` this call does nothing, but the wipes below still run, one after another, and a
      // failure in one rejects the whole call.
      end();
      await writtenTexts.wipe();
      await cache.wipe();
      await engine.resetAll();
    },
  };
}
