/*
 * Joins several tabs of one user: a coordinator picks the master, a bridge carries actions to it,
 * and a mirror carries the stores between tabs. Each role change passes through become, which
 * rewires all of these for the new role. A title typed in any tab goes through add, and the list
 * is drawn from this tab's own world.
 */
import { create } from "@bufbuild/protobuf";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { StrictMode, useState } from "react";
import { createRoot } from "react-dom/client";
import { cacheKeyProvider } from "@/client/cache/key-providers";
import { openOfflineCache } from "@/client/cache/open-offline-cache";
import type { PendingMessage } from "@/client/queue/pending-message";
import { ActionBridge } from "@/client/tabs/action-bridge";
import { mirroredStores } from "@/client/tabs/mirrored-stores";
import { startStoreMirror } from "@/client/tabs/store-mirror";
import { TabCoordinator } from "@/client/tabs/tab-coordinator";
import { World } from "@/client/world/world";
import { useDerived, useValue } from "@/lib/store/hooks";
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { randomUuid } from "@/schema/ids";
import { OperationTelemetry } from "@/telemetry/operations";
import { SyncPhase, TabRole } from "@/wire/phases";

/** As much of a client as tabs need: chats that exist only here, added by the master alone. */
const userId = "00000000-0000-4000-8000-000000000001";
/**
 * Prefixes the lock and the three channels. Tabs find each other by these names, so they must come
 * out the same in every tab of the user.
 */
const namespace = `ulmera:${userId}`;
const telemetry = new OperationTelemetry();
const world = new World();
const role = new ValueStore(TabRole.Unknown);

const chats = {
  async add(title: string): Promise<string> {
    const id = randomUuid();
    world.tables.chats.setKey(id, create(ChatSchema, { title }));
    return id;
  },
};

const keys = cacheKeyProvider(userId);
/**
 * Awaited at the top level, so nothing below runs, and nothing is drawn, until the cache is open.
 */
const cache = await openOfflineCache({ world, userId, keys, telemetry });
const coordinator = new TabCoordinator({
  lockName: `${namespace}:master`,
  channelName: `${namespace}:presence`,
});
const { tabId } = coordinator;
/**
 * The last argument is a function, so mastership can be asked for at the moment it matters and not
 * just when the bridge is built.
 */
const bridge = new ActionBridge(
  new BroadcastChannel(`${namespace}:actions`),
  tabId,
  telemetry,
  () => coordinator.isStillMaster(),
);
const mirrorChannel = new BroadcastChannel(`${namespace}:mirror`);
const stores = mirroredStores(world, {
  syncPhase: new ValueStore<SyncPhase>(SyncPhase.Idle),
  pendingMessages: new TableStore<PendingMessage>(),
  pendingIdsByTimeline: new TableStore<readonly string[]>(),
});

/**
 * Does nothing at first, so become can call it without asking whether a mirror is running.
 */
let stopMirror = () => {};
/**
 * The old mirror stops before the new one starts on the same channel. The role is published last,
 * so the heading changes only after the bridge and mirror have been started for it.
 */
function become(next: TabRole): void {
  stopMirror();
  bridge.start(next, { chats });
  stopMirror = startStoreMirror(next, { stores, channel: mirrorChannel, tabId });
  // Only the master attaches the cache; any other role lets go of it. Attaching isn't waited for,
  // so the role may show before it has finished.
  if (next === TabRole.Master) void cache.attach();
  else cache.detach();
  role.set(next);
}

/**
 * The master writes straight into its world. Other tabs name the service and method, and "chats"
 * and "add" must match the object that become gives to the bridge.
 */
const add = (title: string) =>
  coordinator.isMaster() ? chats.add(title) : bridge.invoke("chats", "add", [title]);

/** What a browser test drives the page with. */
const page = { cache, world };
declare global {
  var tabsPage: typeof page;
}
globalThis.tabsPage = page;

function TabsPage() {
  const [title, setTitle] = useState("");
  const rows = useDerived(() => world.tables.chats.byId(), []);
  // The map makes a new array, so sorting it in place leaves the store's order alone.
  const titles = [...rows.values()].map((chat) => chat.title).sort();
  return (
    <main>
      <h1>{useValue(role)}</h1>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          // Only schedules a render: title is still this render's value, so add gets what was
          // typed.
          setTitle("");
          void add(title);
        }}
      >
        <input aria-label="Title" value={title} onChange={({ target }) => setTitle(target.value)} />
        <button type="submit">Add</button>
      </form>
      <ul>
        {titles.map((each) => (
          <li key={each}>{each}</li>
        ))}
      </ul>
    </main>
  );
}

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <TabsPage />
  </StrictMode>,
);
coordinator.start();
// No role change before this point reaches become, and the heading shows the Unknown role until
// become first runs.
await coordinator.settled();
coordinator.onRoleChange(become);
